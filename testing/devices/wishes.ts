/** What a user made of an element: its version, or null when it was removed. */
interface Wish {
  version: number | null;
}

/** Knows what users want of each element, and which device has heard of it. A wish ends once one who knew it wants something else. */
export class Wishes {
  private readonly standing = new Map<string, Set<Wish>>();
  private readonly heard = new Map<string, Set<Wish>>();

  /** All that a device has heard of a key until now. */
  heardBy(device: string, key: string): ReadonlySet<Wish> {
    return new Set(this.heard.get(`${device} ${key}`));
  }

  /** `known`: what the device had heard of the key when its user made up their mind. */
  add(device: string, key: string, name: string, version: number | null, known: ReadonlySet<Wish>): void {
    const wish = { version };
    const others = [...this.of(key, name)].filter((other) => !known.has(other));
    this.standing.set(`${key} ${name}`, new Set([...others, wish]));
    this.tell(device, key, [wish]);
  }

  tell(device: string, key: string, wishes: Iterable<Wish>): void {
    this.heard.set(`${device} ${key}`, new Set([...this.heardBy(device, key), ...wishes]));
  }

  /** A device has lost what it held. */
  forget(device: string, key: string): void {
    this.heard.delete(`${device} ${key}`);
  }

  /** Nothing counts but what devices still hold. */
  startAnew(key: string, name: string, held: readonly [device: string, versions: readonly number[]][]): void {
    this.standing.delete(`${key} ${name}`);
    for (const [device, versions] of held)
      for (const version of versions) this.add(device, key, name, version, new Set());
  }

  private of(key: string, name: string): ReadonlySet<Wish> {
    return this.standing.get(`${key} ${name}`) ?? new Set();
  }

  /** What may be there in the end. null: nothing. */
  versions(key: string, name: string): (number | null)[] {
    const versions = [...this.of(key, name)].map(({ version }) => version);
    return versions.length > 0 ? versions : [null];
  }
}
