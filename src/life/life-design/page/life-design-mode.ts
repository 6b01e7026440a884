/** Publishes the entries that `register.ts` lists for it. */
export function registerLifeDesignMode(): void {}
