/**
 * What a reader leaves out of a page.
 * - `machine`: never shown as text to read.
 * - `signs`: line numbers and anchors, if no words are in it.
 * - `hidden`: until a script shows it; but for the answers in a list of questions, which open one by one.
 * - `gallery`: pictures with their captions, where they only adorn a text.
 * - `comments`: of the page's readers.
 * - `frame`: captions and the author's lines, where the text alone is wanted.
 * - `button`: what a reader can press, but for questions and choices.
 * - `part`: menus, forms and the like.
 * - `name`: a part that only its class names or id tell, which counts for small ones and those full of links.
 */
export type Leftover = 'machine' | 'signs' | 'hidden' | 'gallery' | 'comments' | 'frame' | 'button' | 'part' | 'name';

const PART_TAGS = new Set(['nav', 'aside', 'form', 'dialog']);
/** Buttons that open something, or choose one of several, say what that is. */
const CHOICE = ['aria-expanded', 'aria-controls', 'aria-pressed', 'aria-checked', 'aria-selected'];
const PART_ROLES = new Set(['navigation', 'menu', 'menubar', 'complementary', 'search', 'dialog', 'alertdialog']);

const named = (words: string): RegExp => new RegExp(`(?:^|[\\s_-])(?:${words})(?=$|[\\s_-])`, 'i');

const WORDS = {
  machine: 'sr-only|visually-?hidden|screen-reader-text|skip-?link|show-on-focus|mw-editsection',
  signs: 'gutter|linenos?|line-?numbers?|pre-numbering|header-?(?:link|anchor)',
  gallery: 'gallery|slide-?show|slider|carousel',
  comments: 'comments?|comment-?list|disqus|livefyre|pinglun|gentie',
  name:
    'nav|navbar|navigation|topbar|masthead|site-?header|menus?|breadcrumbs?|crumbs?|toc|pagination|pager|' +
    'side-?(?:bar|content|column)|' +
    'footer|copyright|share|sharing|sharebar|social|related(?!-info)|recommend(?:s|ed|ations?)?|read-?more-?links|' +
    'ads?|adv|adsbygoogle|advert|advertisement|adbox|guanggao|sponsor|sponsored|promo|promotion|' +
    'cookies?|consent|gdpr|popup|modal|newsletter|subscribe|tool-?(?:bar|box)|login-?box|qrcode|back-?to-?top',
  frame: 'captions?|(?:photo|image|picture|media)-?credits?|byline|dateline|timestamp|author-?(?:bio|box|card|info)',
};
const NAMES = Object.entries(WORDS).map(([leftover, words]) => [leftover as keyof typeof WORDS, named(words)] as const);
/** What people write into a page, whatever else it is called. */
const TEXT_NAMES = /(?:^|\s)(?:rich|article|post|entry|markdown)-?(?:text|body|content)(?=$|\s)/i;
/** They say what an element has or lacks, not what it is. */
const STATES = /(?<!\S)(?:(?:no|has|with|without)-\S+|\S+-enabled)/gi;
/** An aside that belongs to what it stands in. */
const REMARK_NAMES = named('note|notes|tip|hint|info|warning|caution|important|admonition|callout|alert|footnotes?');

type NameKind = keyof typeof WORDS | 'remark' | null;

/** Tells what is left out of one page. Its names come again and again: each is looked at once. */
export class LeftoverFinder {
  private readonly kinds = new Map<string, NameKind>();

  /** What a button above it opens. */
  private readonly opened = new Set<string>();

  constructor(private readonly isInArticle: () => boolean) {}

  find(tag: string, attributes: Record<string, string>): Leftover | null {
    const { role, id = '', class: classes = '' } = attributes;
    if (attributes['aria-hidden'] === 'true') return this.kindOf(classes) === 'signs' ? 'signs' : 'part';
    if (isHidden(attributes) && tag !== 'dd' && role !== 'region' && !this.opened.has(id)) return 'hidden';
    for (const name of attributes['aria-controls']?.split(' ') ?? []) this.opened.add(name);
    if (tag === 'button') return CHOICE.some((name) => name in attributes) ? null : 'button';
    if ((tag === 'header' || tag === 'footer' || role === 'banner' || role === 'contentinfo') && !this.isInArticle())
      return 'part';
    const isPart = PART_TAGS.has(tag) || PART_ROLES.has(role ?? '');
    if (tag === 'figcaption' || tag === 'header') return 'frame';
    if (!id && !classes) return isPart ? 'part' : null;
    // In an article ids are names of its chapters.
    const isChapter = /^h[1-6]$/.test(tag) || (id !== '' && this.isInArticle());
    const kind = this.kindOf(isChapter || !id ? classes : `${classes} ${id}`);
    if (kind === 'comments' && tag === 'span') return null;
    if (kind && kind !== 'name' && kind !== 'remark') return kind;
    if (isPart) return tag === 'aside' && kind === 'remark' ? null : 'part';
    return kind === 'name' && tag !== 'article' && tag !== 'main' ? 'name' : null;
  }

  private kindOf(names: string): NameKind {
    let kind = this.kinds.get(names);
    if (kind === undefined) {
      kind = kindOfNames(names);
      this.kinds.set(names, kind);
    }
    return kind;
  }
}

/** A search in the page opens what is hidden "until-found". */
const isHidden = ({ hidden, style }: Record<string, string>): boolean =>
  (hidden !== undefined && hidden !== 'until-found') ||
  (style !== undefined && /display\s*:\s*none|visibility\s*:\s*hidden/i.test(style));

function kindOfNames(classes: string): NameKind {
  // "shareBar" reads "share Bar".
  const names = classes.replace(STATES, '').replace(/([a-z])([A-Z])/g, '$1-$2');
  const [found = null] = NAMES.find(([, pattern]) => pattern.test(names)) ?? [];
  if (found === 'name') return TEXT_NAMES.test(names) ? null : found;
  return found ?? (REMARK_NAMES.test(names) ? 'remark' : null);
}
