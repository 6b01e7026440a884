/** Sources that begin with a tag, which some servers call pages. */
const CODE_FILE =
  /\.(?:vue|svelte|astro|[jt]sx?|mdx?|markdown|txt|rst|erb|ejs|hbs|twig|cs|java|kt|go|rs|py|xml|xsd|xslt?|xaml|plist|svg|\w+proj)$/i;
const SERVER_CODE = /^<(?:\?(?:php|=)|%)/;
const PROLOG = '(?:<!--[\\s\\S]*?-->|<\\?[\\s\\S]*?\\?>|\\s)*';
const DOCUMENT = new RegExp(`^${PROLOG}<(?:!doctype\\s+html|html|head|body)\\b`, 'i');
const FEED = new RegExp(`^${PROLOG}<(?:rss|feed|rdf:RDF)[\\s>]`);

const FIRST_TAG = new RegExp(`^${PROLOG}<([a-z][\\w:.-]*)`, 'i');
/** What a piece of a page may begin with, beside elements with a "-", which are its own. */
const PAGE_TAGS = new Set(
  (
    'a abbr acronym address article aside audio b base bdi bdo big blockquote br button canvas caption center cite code ' +
    'data dd del details dfn dialog div dl dt em fieldset figcaption figure font footer form h1 h2 h3 h4 h5 h6 header hr ' +
    'i iframe img input ins kbd label li link main map mark math menu meta nav noscript object ol p picture pre q ruby s ' +
    'samp script search section select small span strike strong style sub summary sup svg table tbody td template ' +
    'textarea tfoot th thead time title tr tt u ul var video wbr'
  ).split(' '),
);

const HEAD = 4000; // characters

const pathOf = (url: string): string => (URL.canParse(url) ? new URL(url).pathname : url);

/** What somebody who opens a text sees: a page, the entries of a feed, or the text as it stands. */
export function contentKind(text: string, type: string, url = ''): 'page' | 'feed' | 'text' {
  const start = text.slice(0, HEAD).trimStart();
  if (!start.startsWith('<') || SERVER_CODE.test(start)) return 'text';
  const name = type.split(';', 1)[0]!.trim().toLowerCase();
  const isUnnamed = /^(?:|\w+\/octet-stream|application\/(?:x-)?unknown)$/.test(name);
  if (!isUnnamed && !/html|xml/.test(name)) return 'text';
  if (DOCUMENT.test(start)) return 'page';
  if (FEED.test(start)) return 'feed';
  const [, tag = 'p'] = FIRST_TAG.exec(start) ?? [];
  const isOther = !PAGE_TAGS.has(tag.toLowerCase()) && !tag.includes('-');
  const isSource = isOther || CODE_FILE.test(pathOf(url)) || start.startsWith('<?xml') || /xml|octet/.test(name);
  return isSource ? 'text' : 'page';
}
