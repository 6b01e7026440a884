import { byId } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';

/** Lorwen lives only where she can be seen: every change of her face is drawn in each of her places. */
export function showCompanion(id: string, on: boolean): void {
  const { LorwenAvatar } = modules;
  const place = byId(id);
  if (!LorwenAvatar || !place) return;
  const living = LorwenAvatar._instances[id];
  if (on && !living) LorwenAvatar.createNamed(id, place);
  if (on || !living) return;
  living.mate?.destroy();
  delete LorwenAvatar._instances[id];
}
