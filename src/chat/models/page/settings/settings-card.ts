import { changesSince, isRecord } from '../../../../base/data/shared/objects';
import { keep } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import type { StoreValue } from '../../../../shell/store/shared/keys';
import { Autosave } from '../../../../shell/ui/page/autosave';

type Key = 'aiConfig' | 'aiUtilityModel' | 'visionConfig' | 'searchConfig';

/** What a card shows of its record, and what it writes back beside the record's other fields. */
interface Controls<K extends Key> {
  fill(stored: Partial<StoreValue<K>>): void;
  read(): Partial<StoreValue<K>>;
}

const cards: Pick<SettingsCard<Key>, 'fill'>[] = [];

/** A card that saves by itself, though never before it has shown what is stored. */
export class SettingsCard<K extends Key> {
  /** What the controls read when the card last showed or wrote something; null: it never has. */
  private shown: Partial<StoreValue<K>> | null = null;
  private readonly autosave = new Autosave(() => this.save());
  private saving = false;
  /** What the disk refused stands in the fields, until the next change is saved. */
  private isRefused = false;

  constructor(
    private readonly key: K,
    element: HTMLElement,
    private readonly controls: Controls<K>,
  ) {
    cards.push(this);
    element.addEventListener('input', () => this.autosave.soon());
    element.addEventListener('change', () => this.autosave.flush());
    Store.on(key, () => this.saving || this.fill());
    this.fill();
  }

  /** What the user is typing stays. */
  fill(): void {
    if (this.autosave.isPending || this.isRefused) return;
    this.controls.fill(this.stored());
    this.shown = this.controls.read();
  }

  private save(): void {
    const { shown } = this;
    if (!shown) return;
    const typed = this.controls.read();
    // To the phone, an untouched record would look newer than a change made there.
    const changes = changesSince(shown, typed);
    if (Object.keys(changes).length === 0) return;
    const value = { ...typed, ...this.stored(), ...changes } as StoreValue<K>;
    // At once: what is changed back before the disk has answered is a change, too.
    this.shown = typed;
    this.isRefused = false;
    this.saving = true;
    const kept = keep({ [this.key]: value });
    this.saving = false;
    void kept.then((isKept) => {
      if (isKept) return;
      const unknown = Object.fromEntries(Object.keys(changes).map((name) => [name, undefined]));
      this.shown = { ...this.shown, ...unknown } as Partial<StoreValue<K>>;
      if (this.autosave.isPending) return;
      this.controls.fill(value);
      this.isRefused = true;
    });
  }

  private stored(): Partial<StoreValue<K>> {
    const stored: unknown = Store.load(this.key);
    return isRecord(stored) ? (stored as Partial<StoreValue<K>>) : {};
  }
}

export function fillCards(): void {
  for (const card of cards) card.fill();
}
