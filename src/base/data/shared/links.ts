/**
 * Where the text behind a link goes on. Chinese writes without blanks: a sign that isn't ASCII ends a link, and so does a
 * Chinese character right behind a letter or digit. Behind a sign that joins the parts of an address, it belongs to the
 * link: ".../wiki/杭州", ".../wiki/水星_(行星)".
 */
const TEXT_GOES_ON = new RegExp(
  [
    String.raw`\s`,
    String.raw`[^\p{ASCII}\p{L}\p{M}\p{Nd}·]|[\uFF00-\uFFEF]`,
    String.raw`(?<!\p{Script=Han})·`,
    String.raw`(?<!_)\((?=\p{Script=Han})`,
    String.raw`(?<![/=&+_#(\-\p{Script=Han}·]|%20)\p{Script=Han}`,
    '[,;|](?=https?:)',
  ].join('|'),
  'u',
);

/** A text that begins with a link, without what follows behind it. Other brackets are the caller's. */
export function withoutTextBehind(link: string): string {
  const end = link.search(TEXT_GOES_ON);
  return end < 0 ? link : link.slice(0, end);
}
