/** Sources that begin with a tag, which some servers call pages. */
const CODE_FILE =
  /\.(?:vue|svelte|astro|[jt]sx?|mdx?|markdown|txt|rst|erb|ejs|hbs|twig|cs|java|kt|go|rs|py|xml|xsd|xslt?|xaml|plist|svg|\w+proj)$/i;
const SERVER_CODE = /^<(?:\?(?:php|=)|%)/;
const PROLOG = '(?:<!--[\\s\\S]*?-->|<\\?[\\s\\S]*?\\?>|\\s)*';
const DOCUMENT = new RegExp(`^${PROLOG}<(?:!doctype\\s+html|html|head|body)\\b`, 'i');
const FEED = new RegExp(`^${PROLOG}<(?:rss|feed|rdf:RDF)[\\s>]`);
const XML = new RegExp(`^(?:<\\?xml|${PROLOG}<(?:urlset|sitemapindex)[\\s>])`);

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
  const isSource = CODE_FILE.test(pathOf(url)) || XML.test(start) || /xml|octet/.test(name);
  return isSource ? 'text' : 'page';
}
