const GLOW = 'landing-glow';
const LENGTH_MS = 2400;
const at = (seconds: number): number => (seconds * 1000) / LENGTH_MS;

/**
 * Lets a found setting glow: a warm flash with a ring, then a softer echo. It only changes colours, and it is all that
 * shows where the search landed, so it plays under reduced motion, too.
 */
export function glow(element: HTMLElement): void {
  for (const running of element.getAnimations()) if (running.id === GLOW) running.cancel();
  const { boxShadow } = getComputedStyle(element);
  const own = boxShadow === 'none' ? '' : `${boxShadow}, `;
  // An inner shadow that covers the element tints it and leaves its own background alone.
  const look = (gold: number, ring: number): { boxShadow: string } => ({
    boxShadow: [
      `${own}inset 0 0 0 100vmax color-mix(in srgb, var(--glow-gold) ${gold}%, transparent)`,
      `0 0 0 3px color-mix(in srgb, var(--glow-ring) ${ring}%, transparent)`,
    ].join(', '),
  });
  element.animate(
    [
      { ...look(100, 100), offset: 0, easing: 'cubic-bezier(.3333,1,.6667,1)' },
      { ...look(0, 0), offset: at(1.3) },
      { ...look(0, 0), offset: at(1.35), easing: 'cubic-bezier(.3333,0,.6667,.3333)' },
      { ...look(40, 0), offset: at(1.7), easing: 'cubic-bezier(.3333,1,.6667,1)' },
      { ...look(0, 0), offset: 1 },
    ],
    { duration: LENGTH_MS, id: GLOW },
  );
}
