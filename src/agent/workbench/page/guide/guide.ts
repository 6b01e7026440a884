/*
 * Runs the guide in its dialog: an intro first, then a wizard of nine pages that the user turns
 * with buttons, dots or arrow keys. Each showing is a new Guide with new pages, held in one module
 * variable that the dialog, the keys and the hash listener share. Its scene lasts for the showing,
 * while a second one is replaced at each turn, so a quick turn cuts off the one before. Ending by
 * finish notes that the guide was seen, stops all movement and closes the dialog.
 */
import { html, nothing, render } from 'lit-html';
import { clamp } from '../../../../base/data/shared/numbers';
import { byId } from '../../../../base/dom/page/elements';
import { isComposing, isTyping } from '../../../../base/dom/page/keys';
import { publish } from '../../../../shell/modules/page/modules';
import { Store } from '../../../../shell/store/page/store';
import { Dialog } from '../../../../shell/ui/page/dialog';
import { Motion } from '../../../../shell/ui/page/motion/motion';
import { AgentTaskPage } from './agent-task';
import { ChatPage } from './chat';
import { ConnectionPage } from './connection';
import { growthPage } from './growth';
import { type GuidePage, part } from './guide-page';
import { introView, playIntro } from './intro';
import { Scene } from './scene';
import { mistakesPage, readyPage, toolsPage, welcomePage } from './still-pages';
import { WirePage } from './wire';

/** A click or a turned wheel beside the controls is no wish to leave. */
const dialog = new Dialog('agent-guide-overlay', {
  // For other reasons than a click or the wheel, finish runs here, so such a leave also counts as
  // having seen the guide.
  close: (reason) => reason !== 'click' && reason !== 'wheel' && finish(),
  // Dropping the guide makes the key and hash listeners idle until the next showing.
  onClosed: () => {
    guide?.stop();
    guide = undefined;
  },
});
let guide: Guide | undefined;

function finish(): void {
  void Store.save('hasSeenAgentGuide', true);
  // What plays behind a closed guide would go on for nobody.
  guide?.stop();
  dialog.close();
}

/** One showing, from the intro to the last page. */
class Guide {
  private readonly scene = new Scene();
  /**
   * Holds one page turn: the old page going, the new one coming and the delayed start of its
   * demonstration.
   */
  private turning = new Scene();
  private readonly pages: readonly GuidePage[];
  private current = 0;

  /**
   * The order matters: the pages must exist before view places their bodies, and showPage and
   * playIntro look up elements that the render creates.
   */
  constructor(private readonly root: HTMLElement) {
    const { scene } = this;
    this.pages = [
      welcomePage(),
      new WirePage(scene),
      new ConnectionPage(scene),
      mistakesPage(scene),
      new AgentTaskPage(scene),
      new ChatPage(scene),
      toolsPage(scene),
      growthPage(scene),
      readyPage(finish),
    ];
    // lit reuses the elements of a template it has already rendered into the same root. Emptying
    // it first gives a new showing fresh elements, without the hidden flags and styles the last
    // one left.
    render(nothing, root);
    render(this.view(), root);
    this.showPage();
    playIntro(part(root, '.guide-intro'), scene);
  }

  /**
   * Read from the page itself, so it turns false only when the intro has faded and the wizard
   * shows.
   */
  get isIntro(): boolean {
    return !part(this.root, '.guide-intro').hidden;
  }

  stop(): void {
    this.turning.stop();
    this.scene.stop();
  }

  enterWizard(): void {
    const intro = part(this.root, '.guide-intro');
    const wizard = part(this.root, '.guide-wizard');
    // The intro stays visible while it fades; inert keeps its buttons from starting this a second
    // time.
    intro.inert = true;
    const away = { opacity: 0, scale: 1.05, filter: 'blur(8px)' };
    this.scene.play({ target: intro, to: away, duration: 0.6, ease: 'power2.in' });
    // Matches the fade of 0.6 s. With reduced motion there is no fade to wait for.
    this.scene.after(Motion.reduce ? 0 : 600, () => {
      intro.hidden = true;
      wizard.hidden = false;
      part(wizard, '.guide-next').focus();
      // Relies on the order in view: heading, lead, body. Only turnTo calls a page's enter, so the
      // first page gets its entrance from here.
      const [title, lead, body] = this.articles[0]!.children;
      this.scene.play(
        { target: wizard, from: { opacity: 0, scale: 0.95 }, to: { opacity: 1, scale: 1 }, duration: 0.6 },
        { target: title!, from: { y: 20, opacity: 0 }, to: { y: 0, opacity: 1 }, duration: 0.5, at: 0.3 },
        { target: lead!, from: { y: 15, opacity: 0 }, to: { y: 0, opacity: 1 }, duration: 0.45, at: 0.4 },
        {
          target: [...body!.children],
          duration: 0.5,
          stagger: 0.08,
          at: 0.5,
          from: { y: 25, opacity: 0 },
          to: { y: 0, opacity: 1 },
        },
      );
    });
  }

  next(): void {
    if (this.current < this.pages.length - 1) this.turnTo(this.current + 1);
    else finish();
  }

  /** Turns by some pages; never past an end. */
  turn(by: number): void {
    // On the first page a turn by -1 is clamped back to 0, which equals the current page, so
    // nothing happens. Without the check below, turnTo would play that page again.
    const index = clamp(this.current + by, 0, this.pages.length - 1);
    if (index !== this.current) this.turnTo(index);
  }

  private get articles(): HTMLElement[] {
    return [...this.root.querySelectorAll<HTMLElement>('.guide-page')];
  }

  /** Choosing the page that shows plays it again. */
  private turnTo(index: number): void {
    // The old index is taken before current changes, as the rest of the turn needs both.
    const { articles, current: last } = this;
    const way = index > last ? 1 : -1;
    // An interrupted turn loses its timer for hiding the old page; showPage below hides every page
    // but the new one, so none is left over.
    this.turning.stop();
    this.turning = new Scene();
    this.current = index;
    // A page chosen again isn't left: it gets another enter without a leave between.
    if (index !== last) this.pages[last]!.leave?.();
    this.showPage();
    const [old, next] = [articles[last]!, articles[index]!];
    if (old !== next) {
      // showPage has just hidden the old page. It is shown once more to slide out, inert so that
      // it takes no input on the way.
      old.hidden = false;
      old.inert = true;
      this.turning.play({ target: old, to: { x: -40 * way, opacity: 0 }, duration: 0.35, ease: 'power2.in' });
      // Runs as the slide of 0.35 s ends.
      this.turning.after(350, () => Object.assign(old, { hidden: true }));
    }
    this.turning.play({
      target: next,
      duration: 0.45,
      at: 0.1,
      from: { x: 60 * way, opacity: 0 },
      to: { x: 0, opacity: 1 },
    });
    // Belongs to the turn, so a page passed within 150 ms never starts its demonstration.
    this.turning.after(150, () => this.pages[index]!.enter?.());
  }

  private showPage(): void {
    const { current, root, articles } = this;
    for (const [index, article] of articles.entries()) {
      article.hidden = index !== current;
      // Takes back what turnTo set on a page that slid out earlier.
      article.inert = false;
    }
    for (const [index, dot] of root.querySelectorAll('.guide-dot').entries())
      dot.setAttribute('aria-current', index === current ? 'page' : 'false');
    part(root, '.guide-previous').classList.toggle('dim', current === 0);
    // On the last page the same button ends the guide, as next calls finish there.
    const isLast = current === this.pages.length - 1;
    const next = part(root, '.guide-next');
    next.textContent = isLast ? '完成' : '下一页';
    next.toggleAttribute('data-quick', !isLast);
  }

  private view() {
    return html`${introView(() => this.enterWizard(), finish)}
      <section class="guide-wizard" hidden>
        <header>
          <nav aria-label="页码">
            ${this.pages.map(
              ({ title }, index) => html`<button
                class="guide-dot"
                type="button"
                title=${title}
                aria-label=${title}
                @click=${() => this.turnTo(index)}
              ></button>`,
            )}
          </nav>
          <button class="icon-btn" type="button" title="关闭" aria-label="关闭" @click=${finish}>
            <svg class="icon"><use href="#i-x"></use></svg>
          </button>
        </header>
        <div class="guide-pages">
          ${this.pages.map(
            ({ title, lead, body }) => html`<article class="guide-page">
              <h2>${title}</h2>
              <p class="guide-lead">${lead}</p>
              ${body}
            </article>`,
          )}
        </div>
        <footer>
          <button class="btn guide-previous" type="button" data-quick @click=${() => this.turn(-1)}>上一页</button>
          <button class="btn btn-primary guide-next" type="button" @click=${() => this.next()}>下一页</button>
        </footer>
      </section>`;
  }
}

/** Keys of a field and of an input method stay there. */
function onKey(event: KeyboardEvent): void {
  const way = event.key === 'ArrowRight' ? 1 : event.key === 'ArrowLeft' ? -1 : 0;
  // The comparison with false also fails when there is no guide, so arrows act only in the wizard.
  if (way !== 0 && !isComposing(event) && !isTyping() && guide?.isIntro === false) guide.turn(way);
}

function show(): void {
  const { element } = dialog;
  // A guide that is still running is stopped before it is replaced, as afterwards nothing would
  // hold its scenes.
  guide?.stop();
  // Has to come before the dialog opens: the begin button handed to open exists only once the
  // guide is rendered.
  guide = new Guide(part(element, '.modal-content'));
  dialog.open(part(element, '.guide-begin'));
}

export function registerGuide(): void {
  byId('agent-guide-overlay')!.addEventListener('keydown', onKey);
  // A notice or the tray has led the user elsewhere.
  window.addEventListener('hashchange', () => guide && finish());
  publish('AgentGuide', { show });
}
