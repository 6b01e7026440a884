import type { PageBridge } from '../../src/shell/bridge/shared/page-bridge';
import type { Modules } from '../../src/shell/modules/page/modules';

declare global {
  interface Window {
    lorwen: PageBridge;
  }
  // Features publish their entries under page-wide names, too.
  interface Window extends Partial<Modules> {}
}
