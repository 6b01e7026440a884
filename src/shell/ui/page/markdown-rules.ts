import { Marked, type MarkedExtension, Renderer, type Token, Tokenizer } from 'marked';
import { withoutTextBehind } from '../../../base/data/shared/links';
import { blank, emphasisIn } from '../shared/emphasis';
import { escapeHtmlText } from './text';

/** What HTML in a reply may be made of. Any other name in pointed brackets, such as <your-key>, is meant to be read. */
export const ALLOWED_TAGS = (
  'h1 h2 h3 h4 h5 h6 p br hr blockquote pre code div span ul ol li dl dt dd em strong del s sub sup a img ' +
  'table thead tbody tfoot tr th td input'
).split(' ');
/** Their content shows without them. */
const PLAIN_TAGS =
  'small mark ins kbd samp var cite abbr center font details summary figure figcaption section header footer';
const MARKUP = [...ALLOWED_TAGS.filter((name) => name !== 's'), ...PLAIN_TAGS.split(' ')].join('|');

/** Names that are no markup, comments without an end, instructions. A page would hide some of them with the text behind. */
const TEXT = [
  `/?(?!(?:${MARKUP})(?:[\\s/>]|$)|[bisu]\\s*/?>)[a-z][\\w.-]*(?:[\\s/>]|$)`,
  '!--(?![^]*?-->)',
  '!\\[|![a-z]|\\?',
].join('|');
const BEGINS_TEXT = new RegExp(`^ {0,3}<(?:${TEXT})`, 'i');
const TEXT_MARKS = new RegExp(`<(?=${TEXT})`, 'gi');
const LESS_THAN = { type: 'html', raw: '<', text: '&lt;', inLink: false, inRawBlock: false, block: false } as const;

/** "x**2 + y**2" */
const isInsideWord = (before = '', after = ''): boolean => /^[a-z\d]{2}$/i.test(before + after);

/** ">_<", ">:(", ">100元" */
const NO_QUOTE = /^ {0,3}>(?:[\d_.:;^'/\\=~]|\S{0,4}<)/;
/** From one face to the next: "(´▽`) … (´▽`)" */
const BETWEEN_FACES = /^[^(]*\).*\([^)]*$/s;

/** "react@18.2.0" and "vue@3.x" are packages; "li@163.com" is a person. */
const MAIL_TO_VERSION = /^mailto:.*@\d+\.(?:\d|x\b)/i;

const rules: MarkedExtension = {
  gfm: true,
  hooks: { emStrongMask: emphasisIn },
  tokenizer: {
    // undefined: it is no markup. false: as usual.
    html: (source) => (BEGINS_TEXT.test(source) ? undefined : false),
    tag: (source) => (source[0] === '<' && BEGINS_TEXT.test(source) ? LESS_THAN : false),
    url(source) {
      const found = Tokenizer.prototype.url.call(this, withoutTextBehind(source));
      return found && MAIL_TO_VERSION.test(found.href) ? undefined : found;
    },
    // A line "--" under a sentence makes no heading of it, and "[重要]: 明天交报告" is no address to be hidden.
    lheading: () => undefined,
    def: () => undefined,
    blockquote: (source) => (NO_QUOTE.test(source) ? undefined : false),
    emStrong(source, mask, before = '') {
      const start = mask.length - source.length;
      // All stars of a run are markup, or none is.
      if (source[0] !== '*' || mask[start] !== '*' || before === '*') return undefined;
      const length = /^\*+/.exec(source)![0].length;
      const isBeforeWord = /[\p{L}\p{N}]/u.test(mask[start + length] ?? '');
      const found = Tokenizer.prototype.emStrong.call(this, source, mask, isBeforeWord ? '' : before);
      const isSum =
        found &&
        isInsideWord(before, source[length]) &&
        isInsideWord(source[found.raw.length - length - 1], source[found.raw.length]);
      return isSum ? undefined : found;
    },
    codespan(source) {
      const found = Tokenizer.prototype.codespan.call(this, source);
      return found && BETWEEN_FACES.test(found.text) ? undefined : found;
    },
    del: (source, mask) => (mask[mask.length - source.length] === '~' ? false : undefined),
  },
  renderer: {
    html: ({ text }) => text.replace(TEXT_MARKS, '&lt;'),
  },
};

const HTML_PAIR = /^<(\/?)(?!(?:br|hr|img|input)\b)(\w+)[^>]*(?<!\/)>$/i;

/** Who writes "用 <div> 包起来" means the word: only markup comes in pairs. */
function showLoneTags(tokens: Token[]): void {
  const alone: Token[] = [];
  for (const token of tokens) {
    const [, isEnd, name] = (token.type === 'html' && !token.block && HTML_PAIR.exec(token.raw)) || [];
    if (!name) continue;
    const begin = isEnd ? alone.findLastIndex(({ raw }) => HTML_PAIR.exec(raw)![2] === name) : -1;
    if (begin < 0) alone.push(token);
    else alone.splice(begin, 1);
  }
  for (const token of alone) Object.assign(token, { text: escapeHtmlText(token.raw) });
}

/**
 * "[账单](out/五月 账单.xlsx)": Markdown wants pointed brackets around such a name, which models leave out. The words of the
 * link may hold a picture.
 */
const LINK_WITH_BLANKS =
  /^(!?\[(?:[^[\]\n]|\[[^\]\n]*\]\([^()\n]*\))*\])\((?=(?:[^()\n]|\([^()\n]*\))* )((?:[^()<>"'\n]|\([^()\n]*\))+\.\w+)\)/;

/** A backslash in "C:\\work\\_notes" or "\\\\server\\photos" is one. */
const WINDOWS_PATH = /(?:[a-z]:\\(?![([])|(?:\\\\){1,2}(?=[\p{L}\p{N}]))[^\s*`<>|"”，。；、（）]*/iu;
/** Some models double each of them. */
const IS_DOUBLED = /^(?:[a-z]:|\\\\)\\\\/i;
const WINDOWS_PATH_HERE = new RegExp(`^${WINDOWS_PATH.source}`, 'iu');

/** For what models write. */
export const replies = new Marked(rules, {
  extensions: [
    {
      name: 'windows-path',
      level: 'inline',
      start: (source) => WINDOWS_PATH.exec(source)?.index,
      tokenizer(source) {
        const [raw] = WINDOWS_PATH_HERE.exec(source) ?? [];
        const text = raw && IS_DOUBLED.test(raw) ? raw.replaceAll('\\\\', '\\') : raw;
        return raw ? { type: 'text', raw, text } : undefined;
      },
    },
  ],
  walkTokens: (token) => showLoneTags(('tokens' in token && token.tokens) || []),
  tokenizer: {
    link(source) {
      const [raw, label, name] = LINK_WITH_BLANKS.exec(source) ?? [];
      if (raw === undefined) return false;
      const found = Tokenizer.prototype.link.call(this, `${label}(<${name}>)`);
      return found && { ...found, raw };
    },
  },
});

/** Single stars, and what stands for a long drawn voice: "嗯~~好的~~" */
const NO_HANDWRITTEN_MARKS = /(?<!\*)\*(?!\*)|(?<=[\p{L}\p{N}])~~(?=[\p{L}\p{N}])/gu;
/** "**注：不含税": what it began isn't ended by another line's. */
const SINGLE_MARK = /^(?:(?!\*\*).)*\*\*(?:(?!\*\*).)*$/gm;
/** "~~~~~~" is drawn between two thoughts. */
const FENCED = /^ {0,3}(`{3,})[^`\n]*\n(?:[\s\S]*?\n)? {0,3}\1/;
const WEB_ADDRESS = /^(?:https?:|mailto:|data:image\/)/i;

/**
 * For what people write, most of whom know nothing of Markdown: no word and no sign of theirs vanishes, but for marks that
 * can't mean anything else. Lists keep their signs and numbers.
 */
export const handwriting = new Marked(rules, {
  hooks: {
    emStrongMask: (text) =>
      emphasisIn(text)
        .replace(NO_HANDWRITTEN_MARKS, blank)
        .replace(SINGLE_MARK, (line) => line.replace('**', 'xx')),
  },
  tokenizer: {
    code: () => undefined,
    codespan: (source) => (/^(`+)[^`\n]+\1(?!`)/.test(source) ? false : undefined),
    fences: (source) => (FENCED.test(source) ? false : undefined),
    html: () => undefined,
    tag: () => undefined,
    escape: () => undefined,
    br: (source) => (source.startsWith('\\') ? undefined : false),
    heading: (source) => (/^ {0,3}#+[ \t]+[^\s#]/.test(source) ? false : undefined),
    blockquote: (source) => (/^ {0,3}>[ \t]+[^\s\d]/.test(source) ? false : undefined),
    list: (source) => (/^ {0,3}\S+[ \t]*(?:\n|$)/.test(source) ? undefined : false),
    link(source) {
      const found = Tokenizer.prototype.link.call(this, source);
      return found && WEB_ADDRESS.test(found.href) ? found : undefined;
    },
  },
  renderer: {
    text(token) {
      return 'tokens' in token && token.tokens ? false : escapeHtmlText(token.raw);
    },
    // As text: marks that the browser draws are in no copy, and in no PDF.
    list(token) {
      return Renderer.prototype.list.call(this, token).replace(/^<[uo]l/, '$& type="none"');
    },
    listitem(item) {
      const markup = Renderer.prototype.listitem.call(this, item);
      const [, sign = ''] = /^\s*(\d+[.)]|[-+*])/.exec(item.raw) ?? [];
      return item.task ? markup : markup.replace(/^<li>(?:<p>)?/, `$&${sign} `);
    },
  },
});
