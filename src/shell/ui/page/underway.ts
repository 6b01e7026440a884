const checks: (() => boolean)[] = [];

/** Names something that a reload of the page would cut off, such as a reply that is arriving. */
export function keepUnderway(check: () => boolean): void {
  checks.push(check);
}

export const isUnderway = (): boolean => checks.some((check) => check());
