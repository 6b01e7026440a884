export interface PageFeature {
  name: string;
  /** Publishes the feature's entries and binds its page. The data are not there yet: read them from `store-ready` on. */
  register: () => void;
}

/** A feature that fails costs only itself. */
export function registerFeatures(features: readonly PageFeature[]): void {
  for (const { name, register } of features) {
    try {
      register();
    } catch (error) {
      console.error(`[App] ${name} 初始化失败:`, error);
    }
  }
}
