import { registerLater } from '../../../shell/modules/page/later';

export function registerLifeDesign(): void {
  registerLater({
    name: '人生设计',
    load: () => import('./life-design-mode').then(({ registerLifeDesignMode }) => registerLifeDesignMode()),
    after: ['聊天'],
  });
}
