/**
 * Where the text behind a link goes on. Chinese writes without blanks: a sign that isn't ASCII ends a link, and so does a
 * Chinese character right behind a letter or digit. Behind a sign that joins the parts of an address, it belongs to the
 * link: ".../wiki/杭州".
 */
const TEXT_GOES_ON =
  /[^\p{ASCII}\p{L}\p{M}\p{Nd}·]|[\uFF00-\uFFEF]|(?<!\p{Script=Han})·|(?<![/=_#\-\p{Script=Han}·])\p{Script=Han}|[,;|](?=https?:)/u;

/** A text that begins with a link, without what follows behind it. White space and brackets are the caller's. */
export function withoutTextBehind(link: string): string {
  const end = link.search(TEXT_GOES_ON);
  return end < 0 ? link : link.slice(0, end);
}
