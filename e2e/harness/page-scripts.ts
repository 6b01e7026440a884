// What the harness runs in each page before the application's own scripts.

/** The start picture goes as soon as the page can be used. */
export function withoutSplash(): void {
  const remove = (): void => document.getElementById('splash-screen')?.remove();
  document.addEventListener('store-ready', () => requestAnimationFrame(remove));
}

/** Passes on what each notice says, which may be gone before a test looks for it. */
export function watchNotices(): void {
  const { noteNotice } = window as unknown as { noteNotice: (text: string) => void };
  const watcher = new MutationObserver((changes) => {
    for (const { addedNodes } of changes)
      for (const node of addedNodes)
        if (node instanceof Element && node.matches('.toast')) noteNotice(node.textContent);
  });
  watcher.observe(document, { childList: true, subtree: true });
}

/** No test depends on the world outside; and the browser would write an error into the console for each request. */
export function withoutServices(origins: string[]): void {
  const { fetch } = window;
  window.fetch = async (input, init) => {
    const { origin } = new URL(String(input), location.href);
    if (origins.includes(origin)) throw new TypeError('Failed to fetch');
    return fetch(input, init);
  };
}

export function cycleRandom(numbers: number[]): void {
  let index = 0;
  Math.random = () => numbers[index++ % numbers.length]!;
}

/** What a feature changes in a stored value itself is neither noticed nor saved: here it fails instead. */
export function freezeStoredValues(): void {
  const freeze = (value: unknown): unknown => {
    if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value;
    Object.values(value).forEach(freeze);
    return Object.freeze(value);
  };
  const scope = globalThis as { Store?: { load: (key: string, fallback?: unknown) => unknown } };
  Object.defineProperty(scope, 'Store', {
    configurable: true,
    set(store: NonNullable<typeof scope.Store>) {
      const { load } = store;
      store.load = (key, fallback) => {
        const value = load(key, fallback);
        return value === fallback ? value : freeze(value);
      };
      Object.defineProperty(scope, 'Store', { value: store });
    },
  });
}
