import { modules, publish } from '../../modules/page/modules';
import { Store } from '../../store/page/store';

interface Speeds {
  /** Milliseconds after each typed character, and before a phrase begins. */
  typeSpeed?: number;
  /** Milliseconds after each deleted character. */
  deleteSpeed?: number;
  /** Milliseconds for which a whole phrase stays. */
  holdDuration?: number;
}

const running = new WeakMap<HTMLElement, () => void>();

/** The hours after midnight count as morning: whoever is up then starts a new day. */
function greeting(hour: number): string {
  if (hour < 12) return '早上好';
  if (hour < 18) return '下午好';
  return hour < 23 ? '晚上好' : '夜深了';
}

export function getWelcomePhrases(): string[] {
  const stored: unknown = Store.load('userName');
  const name = (typeof stored === 'string' && stored.trim()) || '朋友';
  return [`${greeting(new Date().getHours())}，${name} ✦`, '你好，我是Lorwen', '今天想聊点什么？'];
}

/** Types, holds and deletes one phrase after the other until it is stopped or the title leaves the page. */
export function startWelcomeTypewriter(title: HTMLElement | null, phrases: string[], speeds: Speeds = {}): () => void {
  if (!title || phrases.length === 0) return () => {};
  stopWelcomeTypewriter(title);
  if (modules.Motion?.reduce) {
    title.textContent = phrases[0]!;
    return () => {};
  }
  const typeSpeed = speeds.typeSpeed || 90;
  const deleteSpeed = speeds.deleteSpeed || 50;
  const holdDuration = speeds.holdDuration || 5000;
  let phrase = 0;
  let shown = 0;
  let deleting = false;
  let timer: ReturnType<typeof setTimeout>;

  const step = (): void => {
    if (!title.isConnected) return;
    const characters = [...phrases[phrase]!];
    shown += deleting ? -1 : 1;
    title.textContent = characters.slice(0, shown).join('');
    let pause = deleting ? deleteSpeed : typeSpeed;
    if (!deleting && shown >= characters.length) {
      deleting = true;
      pause = holdDuration;
    } else if (deleting && shown <= 0) {
      deleting = false;
      phrase = (phrase + 1) % phrases.length;
      pause = typeSpeed;
    }
    timer = setTimeout(step, pause);
  };
  const stop = (): void => {
    clearTimeout(timer);
    if (running.get(title) !== stop) return;
    running.delete(title);
    title.removeAttribute('aria-label');
    title.classList.remove('welcome-typewriter');
  };
  running.set(title, stop);
  // Heard as one text, not letter by letter.
  title.setAttribute('aria-live', 'off');
  title.setAttribute('aria-label', phrases[0]!);
  title.classList.add('welcome-typewriter');
  step();
  return stop;
}

export function stopWelcomeTypewriter(title: HTMLElement | null): void {
  if (title) running.get(title)?.();
}

publish('getWelcomePhrases', getWelcomePhrases);
publish('startWelcomeTypewriter', startWelcomeTypewriter);
publish('stopWelcomeTypewriter', stopWelcomeTypewriter);
