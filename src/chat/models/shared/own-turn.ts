/** What a model's own turn may hold: calls, thoughts, and places in pictures. */
const INSIDE = 'tool|call|func|python|plugin|action|thi?nk|thought|box|vision|image|audio|object|quad';
/** The special tokens between turns, of any family of models. */
const TOKEN = [
  `<[|｜](?![^<>]*(?:${INSIDE}))[^\\s<>|｜]+[|｜]>`,
  '<\\|?(?:(?:start|end)_of_turn|turn|[be]os|eo[ah]|_(?:user|bot|end)|seed:[be]os|(?:reserved|extra_id|special)_\\d+)\\|?>',
  '<</?sys>>',
  '\\[/?inst\\]',
  '\\[\\|\\w+\\|\\]',
  '\\[unused_token_\\d+\\]',
].join('|');
/** Outside of code. */
const SIGN = new RegExp(`\`[^\`]*(?:\`|$)|(${TOKEN}|</s>)`, 'gi');
const STARTED = /(?:<[^\s<>]{0,40}|\[[^\s\]]{0,20})$/;

/** Some models begin with the head of their turn. */
const OWN_HEAD = new RegExp(
  `^\\s*(?:<[|｜]\\w*assistant\\w*[|｜]>|(?:${TOKEN})\\s*(?:assistant|model)\\b)(?:${TOKEN})?\\s*`,
  'i',
);
const MAYBE_HEAD = new RegExp(`^\\s*(?:${TOKEN})\\s*\\w*(?:${TOKEN}|<[^<>]*)?\\s*$`, 'i');

/** "User: root" is a login. */
const SPEAKER = /^[\s#*]*(?:user|human|assistant)[\s*]*[:：](?![\s*]*[\w.@$-]+[\s*]*$)/i;
/** In a text it may head anything. Behind a question it is the answer that nobody has given yet. */
const CHINESE_SPEAKER = /^[\s#*]*用户[\s*]*[:：]/;
const MAYBE_SPEAKER = /^[\s#*]*(?:[a-z]{0,9}|用户?[\s*]*|(?:user|human|assistant|用户)[\s*]*[:：].*)$/i;
const ASKS = /[?？][\s*]*$/;

/** What stands before a dialogue that is part of the answer: nothing, or its announcement. */
const ANNOUNCES = /(?:^|[:：])$/;

const FENCE = /^\s*(?:```|~~~)/;

const DIALOGUE =
  /对[话白]|台词|剧本|脚本|话术|问答|[采专]访|聊天|客服|情景|扮演|例子|示例|样例|用户|dialog|conversation|script|interview|prompt|\buser\b|\bhuman\b|assistant/i;

/** Whether a message may ask for the words of several speakers. */
export const asksForDialogue = ({ role, content }: { role: string; content: string }): boolean =>
  role === 'user' && DIALOGUE.test(content);

/**
 * What a model says in its own turn. Many a local one goes on by itself, with a turn of the user's: nothing from there on
 * is its answer.
 */
export class OwnTurn {
  isOver = false;
  private isBegun = false;
  isInCode = false;
  private hasStrike = false;
  private isDialogue = false;
  /** The last line that said something. */
  private before = '';
  private line = '';
  /** How much of the line has been given out. */
  private given = 0;

  /** `endsAtSpeaker`: also at a line that begins with "User:", for answers to people who want no dialogue. */
  constructor(private readonly endsAtSpeaker = false) {}

  /** What is surely its own, of all that has come. */
  take(piece: string): string {
    const [first = '', ...others] = piece.split('\n');
    this.line += first;
    let own = this.own(others.length > 0);
    for (const [index, line] of others.entries()) {
      if (this.isOver) break;
      this.endLine();
      own += '\n';
      this.line = line;
      own += this.own(index < others.length - 1);
    }
    return own;
  }

  /** What may yet become a sign. */
  get open(): string {
    return this.line.slice(this.given);
  }

  /** Nothing more comes of this line, or something else comes first. */
  rest(): string {
    return this.own(true);
  }

  private own(isWhole: boolean): string {
    if (this.isOver) return '';
    if (!this.isBegun) {
      if (!isWhole && MAYBE_HEAD.test(this.line)) return '';
      this.line = this.line.replace(OWN_HEAD, '');
    }
    const end = this.isInCode ? -1 : this.endIn(this.line, isWhole);
    this.isOver = end >= 0;
    const sure = this.isOver ? end : this.line.length - (isWhole || this.isInCode ? 0 : this.openIn(this.line));
    const own = this.line.slice(this.given, sure);
    this.given = Math.max(this.given, sure);
    this.isBegun ||= own.trim() !== '';
    return own;
  }

  /** Where the turn ends; -1: not in this line. */
  private endIn(line: string, isWhole: boolean): number {
    const hasStrike = (index: number): boolean => this.hasStrike || line.slice(0, index).includes('<s>');
    const sign = [...line.matchAll(SIGN)].find(
      ({ 1: token, index }) => token && (token !== '</s>' || !hasStrike(index)),
    );
    const end = sign?.index ?? -1;
    const isSaid = isWhole || sign !== undefined;
    return isSaid && this.given === 0 && this.speaks(line.slice(0, sign?.index)) ? 0 : end;
  }

  private speaks(line: string): boolean {
    if (!this.endsAtSpeaker || this.isDialogue || ANNOUNCES.test(this.before)) return false;
    return SPEAKER.test(line) || (CHINESE_SPEAKER.test(line) && ASKS.test(this.before));
  }

  /** How much at the end of a line may yet become a sign. */
  private openIn(line: string): number {
    const maySpeak = this.endsAtSpeaker && !this.isDialogue && this.given === 0 && MAYBE_SPEAKER.test(line);
    return maySpeak ? line.length : (STARTED.exec(line)?.[0].length ?? 0);
  }

  private endLine(): void {
    if (FENCE.test(this.line)) this.isInCode = !this.isInCode;
    this.isDialogue ||= CHINESE_SPEAKER.test(this.line) || (ANNOUNCES.test(this.before) && SPEAKER.test(this.line));
    this.before = this.line.trim() || this.before;
    this.hasStrike ||= this.line.includes('<s>');
    this.line = '';
    this.given = 0;
  }
}

/** A whole text without the turns behind its own. */
export function ownTurn(text: string): string {
  const turn = new OwnTurn();
  return turn.take(text) + turn.rest();
}
