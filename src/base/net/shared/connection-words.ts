/** What systems and browsers say of a connection that failed, and the same for people. */
const WORDS: readonly (readonly [said: RegExp, words: string])[] = [
  [/getaddrinfo (?:ENOTFOUND|EAI_AGAIN) (\S+)/g, '找不到 $1，请检查网络和地址'],
  [/connect ECONNREFUSED (?:::1|127\.0\.0\.1):(\d+)/g, '本机的 $1 端口上没有程序在运行'],
  [/connect ECONNREFUSED (\S+)/g, '$1 拒绝了连接'],
  [/connect (?:ETIMEDOUT|EHOSTUNREACH|ENETUNREACH|ENETDOWN) (\S+)(?: - Local \([^)]*\))?/g, '连不上 $1，请检查网络'],
  [/(?:read|write) (?:ECONNRESET|EPIPE|ETIMEDOUT)|socket hang up|Premature close/g, '连接中途断开了，请再试一次'],
  [
    /Client network socket disconnected before secure TLS connection was established/g,
    '没能建立安全连接，请检查网络和代理',
  ],
  [
    /self[- ]signed certificate(?: in certificate chain)?|unable to (?:verify the first|get local issuer) certificate|certificate has expired|Hostname\/IP does not match certificate's altnames: .*/g,
    '对方的安全证书不可信',
  ],
  [/(?:The operation was aborted due to timeout|signal timed out|network timeout at: \S+)/g, '等了太久没有回应'],
  [
    /Failed to fetch|fetch failed|NetworkError when attempting to fetch resource\.?|Network request failed/g,
    '连不上网络',
  ],
  [/net::ERR_INTERNET_DISCONNECTED/g, '电脑没有联网'],
  [/net::ERR_\w+/g, '连不上网络'],
];

/** A text for people, in which whatever the system has said of a connection is told in words. */
export const inWords = (text: string): string =>
  WORDS.reduce((told, [said, words]) => (told ? told.replace(said, words) : told), text);
