/*
 * Offers matching commands and skills above the keyboard flow of the text box, which keeps the
 * focus throughout. Typing leads through `follow` to `show`, which sets the rows; `onKey` and the
 * pointer then move the selection or complete the word. The list of items is the state that
 * counts: when it is empty, the menu is hidden and takes no keys. The owner of the box must pass
 * its key events to `onKey`, as the class listens for input and blur only.
 */
import { html, nothing, render } from 'lit-html';
import { byId, el } from '../../../../base/dom/page/elements';
import { setBoxText } from '../../../../shell/ui/page/conversation/box-text';
import { matchingItems, SLASH_COMMANDS, type SlashItem } from '../../shared/slash-commands';
import { visibleSkills } from '../workspace/skills';

/** While the box holds a single "/word": the commands and skills that it may mean. The keys stay in the box. */
export class SlashMenu {
  private readonly menu = el('div', {
    id: 'agent-slash-menu',
    class: 'menu agent-slash-menu',
    role: 'listbox',
    hidden: true,
  });
  private items: readonly SlashItem[] = [];
  /**
   * Index into `items`; it means nothing while they are empty.
   */
  private chosen = 0;

  constructor(private readonly box: HTMLTextAreaElement) {
    byId('agent-input-area')!.append(this.menu);
    box.setAttribute('aria-controls', this.menu.id);
    // Only input from the user opens the menu. Events that scripts dispatch close it, so code that
    // wants it open calls `follow` afterwards.
    box.addEventListener('input', ({ isTrusted }) => (isTrusted ? this.follow() : this.show([])));
    box.addEventListener('blur', () => this.show([]));
  }

  /** After text that the user has put in by a button. */
  follow(): void {
    const { value } = this.box;
    // "/" and "/com" match; "/com " with a space and "see /com" don't, and the menu closes.
    this.show(/^\/\S*$/.test(value) ? matchingItems(this.all(), value) : []);
  }

  /** true: the key was for the menu. */
  onKey({ key, shiftKey }: KeyboardEvent): boolean {
    if (this.items.length === 0) return false;
    // Shift+Enter matches no branch and stays a line break, just as letters go on to the box.
    if (key === 'ArrowDown' || key === 'ArrowUp') this.move(key === 'ArrowDown' ? 1 : -1);
    else if ((key === 'Enter' && !shiftKey) || key === 'Tab') this.choose(this.items[this.chosen]!);
    else if (key === 'Escape') this.show([]);
    else return false;
    return true;
  }

  private all(): SlashItem[] {
    const skills = visibleSkills().map(({ name, description }) => ({
      cmd: `/${name}`,
      desc: description,
      isSkill: true,
    }));
    // Built anew at each call, so a change in the visible skills shows with the next input.
    return [...SLASH_COMMANDS, ...skills];
  }

  private show(items: readonly SlashItem[]): void {
    this.items = items;
    // Back to the first row, because the old index may lie beyond a shorter list.
    this.chosen = 0;
    this.menu.hidden = items.length === 0;
    if (items.length > 0) this.draw();
  }

  private move(step: number): void {
    // Adding the length keeps the sum from going negative: with 5 rows, one step up from row 0
    // gives (0 - 1 + 5) % 5 = 4, the last.
    this.chosen = (this.chosen + step + this.items.length) % this.items.length;
    // Drawn first, since the query below finds the row by the attribute that drawing sets.
    this.draw();
    this.menu.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
  }

  /** Completes the word; nothing is sent. */
  private choose({ cmd }: SlashItem): void {
    this.show([]);
    // The space ends the word, so arguments can follow and the menu's pattern no longer matches.
    setBoxText(this.box, `${cmd} `);
    this.box.focus();
    this.box.setSelectionRange(this.box.value.length, this.box.value.length);
  }

  private draw(): void {
    // Moving the pointer passes the distance to the row under it, so `move` lands exactly there;
    // on the chosen row nothing is drawn again.
    const rows = this.items.map(
      (item, index) => html`<div
        class="menu-item"
        role="option"
        aria-selected=${index === this.chosen}
        @pointerdown=${(event: Event) => {
          // The box keeps the focus.
          event.preventDefault();
          this.choose(item);
        }}
        @pointermove=${() => index !== this.chosen && this.move(index - this.chosen)}
      >
        <b>${item.cmd}</b><span class="grow">${item.desc}</span>${item.isSkill ? html`<span class="tag">技能</span>` : nothing}
      </div>`,
    );
    render(html`${rows}<p class="hint">↑↓ 选择 · Enter / Tab 插入 · Esc 关闭</p>`, this.menu);
  }
}
