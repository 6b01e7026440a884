import { localDateStr } from '../../../base/data/shared/dates';
import { el } from '../../../base/dom/page/elements';
import { parseReply, visibleText, withEnds } from '../../../chat/actions/shared/reply';
import { chat, modelConfig } from '../../../chat/conversation/page/loaded-chat';
import { failureReason } from '../../../chat/models/shared/failure-reason';
import { keep } from '../../../shell/store/page/keep';
import type { LifeDesignSession } from '../../../shell/store/shared/records';
import { bubbleOf } from '../../../shell/ui/page/conversation/message';
import { showToast } from '../../../shell/ui/page/toast';
import { BLUEPRINT_CHAPTERS, chapterText, withoutHeading } from '../shared/chapters';
import { chapterPrompt, chapterSystemPrompt } from '../shared/prompts';
import { buildDigest, missingChapters, toldIn, writtenChapters } from '../shared/session';
import { writtenChapter } from '../shared/written-chapter';
import { designMode } from './design-state';
import { ComingText, ldAssistantNotice } from './design-view';
import { ldOfferInsights } from './insights';
import { keepChapter, sessionOf, storedSession } from './stored-session';

const CHAPTER_MAX_TOKENS = 4096;
/** A reply that goes on for longer makes us say that the blueprint waits for it. */
const PATIENCE_MS = 30_000;
const COUNT = BLUEPRINT_CHAPTERS.length;

/** As it will be read later. */
const headed = (index: number, content: string): string =>
  chapterText({ index, title: BLUEPRINT_CHAPTERS[index]!.title, content });

/** At most one at a time; it goes on without the design mode. */
let current: BlueprintRun | null = null;

export const isBlueprintUnderway = (): boolean => current !== null;

/** Shows a run that has gone on while the user was elsewhere. */
export const showBlueprintRun = (): void => current?.show();

/** For a session that is about to go. */
export function dropBlueprintRun(): void {
  current?.controller.abort();
  current = null;
}

/** Writes the chapters that are still missing, one after the other; all of them anew when none is. */
export async function runLifeDesignBlueprint(): Promise<void> {
  const session = storedSession();
  if (current || !session) return;
  if (!chat.isConfigured()) {
    showToast('请先在设置页配置 AI', 'warning');
    return;
  }
  const run = new BlueprintRun(session.id);
  current = run;
  try {
    await run.write();
  } finally {
    if (current === run) current = null;
    run.leave();
  }
  run.conclude();
}

class BlueprintRun {
  readonly controller = new AbortController();
  private line = `开始整理你的《个人人生设计蓝图》，一共 ${COUNT} 章，每章写完会接着写下一章，请稍等……`;
  private soFar = '';
  private hasBegun = false;
  private hasFailed = false;
  private isShown = false;
  private progress: HTMLElement | undefined;
  private chapter: ComingText | undefined;

  constructor(private readonly sessionId: string) {}

  private get session(): LifeDesignSession | null {
    return this.controller.signal.aborted ? null : sessionOf(this.sessionId);
  }

  async write(): Promise<void> {
    await this.untilIdle();
    const { session } = this;
    if (!session) return;
    // A finished one stays in the archive.
    const begun = missingChapters(session) > 0 ? session.blueprint : null;
    const blueprint = begun ?? { chapters: [], startedAt: Date.now(), finishedAt: null };
    const opened: LifeDesignSession = { ...session, stage: 'blueprint', blueprint };
    void keep({ lifeDesignSession: opened });
    this.hasBegun = true;
    this.show();
    await chat.loadPersonaFile(true);
    const digest = buildDigest(session);
    for (let left = missingChapters(opened); left > 0 && this.session && !this.hasFailed; left--)
      await this.writeChapter(digest, COUNT - left);
  }

  /** Only who talks with Lorwen in the design mode is in the way. */
  private async untilIdle(): Promise<void> {
    const notice = setTimeout(() => showToast('Lorwen还在回复，蓝图稍后自动开始', 'info'), PATIENCE_MS);
    while (designMode.isOn && chat.isReplying) await chat.nextIdle();
    clearTimeout(notice);
  }

  /** In the conversation, whose reply slot it then has: the stop button ends the run, and what is typed waits. */
  show(): void {
    if (!this.hasBegun || !designMode.isOn) return;
    this.isShown = true;
    chat.holdReplySlot(this.controller);
    this.progress = chat.appendBubble('assistant', '');
    this.progress?.classList.add('ld-progress');
    this.tell(this.line);
    if (!this.chapter) return;
    this.chapter = new ComingText();
    this.chapter.update(this.soFar);
  }

  leave(): void {
    this.progress?.remove();
    if (this.isShown) chat.freeReplySlot(false);
  }

  private tell(line: string): void {
    this.line = line;
    if (this.progress) bubbleOf(this.progress).replaceChildren(el('p', { class: 'hint' }, line));
  }

  private async writeChapter(digest: string, index: number): Promise<void> {
    this.tell(`正在撰写第 ${index + 1}/${COUNT} 章：「${BLUEPRINT_CHAPTERS[index]!.title}」……`);
    this.soFar = '';
    this.chapter = new ComingText();
    try {
      const text = await this.ask(digest, index);
      const kept = keepChapter(this.sessionId, text);
      this.chapter.finish(headed(index, text));
      this.chapter = undefined;
      if (!(await kept)) throw new Error('没能写进磁盘');
    } catch (error) {
      if (this.controller.signal.aborted) return;
      this.hasFailed = true;
      const reason = failureReason(error);
      console.warn('[人生设计] 章节没有写成:', reason);
      this.chapter?.note(`（第 ${index + 1} 章生成失败：${reason}。进度已保留，稍后说「继续」可从这里接着写。）`);
    }
  }

  private async ask(digest: string, index: number): Promise<string> {
    const config = modelConfig();
    const { persona } = config;
    const request = chapterPrompt(digest, writtenChapters(this.session!), localDateStr());
    // That her answers be short isn't said of chapters.
    const taught = persona === 'custom' ? chat.buildTaughtRules(persona) : '';
    const raw = await chat.callAPIStream(
      config,
      [{ role: 'user', content: request }],
      chapterSystemPrompt(chat.buildToneInstructions(persona), taught),
      (_piece, soFar) => {
        const text = withoutHeading(index, visibleText(soFar));
        this.soFar = text && headed(index, text);
        this.chapter?.update(this.soFar);
      },
      { controller: this.controller, maxTokens: CHAPTER_MAX_TOKENS },
    );
    const text = writtenChapter(index, parseReply(withEnds(raw)).text, toldIn(this.session).join('\n'));
    // Once stored it would never be written again.
    if (!text) throw new Error('模型没有写出内容');
    return text;
  }

  /** Says how it ended. */
  conclude(): void {
    const session = sessionOf(this.sessionId);
    if (!session || !this.hasBegun) return;
    const written = writtenChapters(session);
    if (written.length === COUNT) {
      const praise =
        '你的《个人人生设计蓝图》七章全部写完，已经存进「人生设计档案」。以后随时点侧栏「人生设计」就能回看或导出。';
      ldAssistantNotice(this.sessionId, praise);
      void ldOfferInsights(this.sessionId, written);
    } else if (this.hasFailed) showToast('蓝图生成中断，进度已保留', 'warning');
    else {
      const progress = `蓝图先写到这儿（${written.length}/${COUNT} 章）。`;
      const wayOn = '进度已保留：下次进入人生设计会自动接着写，或者你现在说「继续」，我从下一章接着写。';
      ldAssistantNotice(this.sessionId, progress + wayOn);
    }
  }
}
