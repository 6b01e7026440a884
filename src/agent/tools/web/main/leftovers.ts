/**
 * What a reader leaves out of a page. `machine`: never shown as text to read. `signs`: line numbers and anchors, if no
 * words are in it. `comments`: of the page's readers.
 * `name`: only class names or an id say so, which counts for small parts alone.
 */
export type Leftover = 'machine' | 'signs' | 'part' | 'name' | 'comments';

const PART_TAGS = new Set(['nav', 'aside', 'form', 'dialog']);
const PART_ROLES = new Set(['navigation', 'menu', 'menubar', 'complementary', 'search', 'dialog', 'alertdialog']);

const named = (words: string): RegExp => new RegExp(`(?:^|[\\s_-])(?:${words})(?=$|[\\s_-])`, 'i');

const MACHINE_NAMES = named('sr-only|visually-?hidden|screen-reader-text|skip-?link|show-on-focus|mw-editsection');
const SIGN_NAMES = named('gutter|linenos?|line-?numbers?|pre-numbering|header-?(?:link|anchor)');
const COMMENT_NAMES = named('comments?|disqus|pinglun');
const PART_NAMES = named(
  'nav|navbar|navigation|topbar|masthead|site-?header|menus?|breadcrumbs?|crumbs?|toc|pagination|pager|' +
    'side-?(?:bar|content|column)|' +
    'footer|copyright|share|sharing|sharebar|social|related(?!-info)|recommend(?:s|ed|ations?)?|read-?more-?links|' +
    'ads?|adv|adsbygoogle|advert|advertisement|adbox|guanggao|sponsor|sponsored|promo|promotion|' +
    'cookies?|consent|gdpr|popup|modal|newsletter|subscribe|tool-?(?:bar|box)|login-?box|qrcode|back-?to-?top',
);
/** What people write into a page, whatever else it is called. */
const TEXT_NAMES = /(?:^|\s)(?:rich|article|post|entry|markdown)-?(?:text|body|content)(?=$|\s)/i;
/** They say what an element has or lacks, not what it is. */
const STATES = /(?<!\S)(?:(?:no|has|with|without)-\S+|\S+-enabled)/gi;
/** An aside that belongs to what it stands in. */
const REMARK_NAMES = named('note|notes|tip|hint|info|warning|caution|important|admonition|callout|alert|footnotes?');

export function leftoverOf(
  tag: string,
  attributes: Record<string, string>,
  isInArticle: () => boolean,
): Leftover | null {
  const { role, style, id = '', class: classes = '' } = attributes;
  if ('hidden' in attributes || attributes['aria-hidden'] === 'true') return 'part';
  if (style && /display\s*:\s*none|visibility\s*:\s*hidden/i.test(style)) return 'part';
  if ((tag === 'header' || tag === 'footer' || role === 'banner' || role === 'contentinfo') && !isInArticle())
    return 'part';
  if (!id && !classes) return PART_TAGS.has(tag) || PART_ROLES.has(role ?? '') ? 'part' : null;
  // In an article ids are names of its chapters. "shareBar" reads "share Bar".
  const isChapter = /^h[1-6]$/.test(tag) || (id !== '' && isInArticle());
  const names = (isChapter ? classes : `${classes} ${id}`).replace(STATES, '').replace(/([a-z])([A-Z])/g, '$1-$2');
  if (MACHINE_NAMES.test(names)) return 'machine';
  if (SIGN_NAMES.test(names)) return 'signs';
  if (COMMENT_NAMES.test(names)) return tag === 'span' ? null : 'comments';
  if (PART_TAGS.has(tag) || PART_ROLES.has(role ?? ''))
    return tag === 'aside' && REMARK_NAMES.test(names) ? null : 'part';
  const isNamedText = tag === 'article' || tag === 'main' || TEXT_NAMES.test(names);
  return !isNamedText && PART_NAMES.test(names) ? 'name' : null;
}
