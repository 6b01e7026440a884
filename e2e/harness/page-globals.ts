import type { Modules } from '../../src/shell/start/page/modules';

declare global {
  // Features publish their entries under page-wide names, too.
  interface Window extends Partial<Modules> {}
}
