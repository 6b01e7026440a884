/** Publishes the entries that `register.ts` lists for it. */
export function registerSearchDialog(): void {}
