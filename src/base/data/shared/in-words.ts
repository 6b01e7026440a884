/** What users can mend of a disk that refuses, by the system's name for it. */
export const DISK_WORDS: Readonly<Record<string, string>> = {
  ENOSPC: '磁盘空间不足',
  EACCES: '没有写入权限',
  // Windows says so, too, where another program has the file open.
  EPERM: '没有写入权限，或者文件正被其他程序占用',
  EROFS: '磁盘是只读的',
  EBUSY: '文件正被其他程序占用',
  EISDIR: '它的位置上有一个同名的文件夹',
  EEXIST: '它的位置上有一个同名的文件',
  ENOENT: '找不到这个文件或文件夹',
  ENAMETOOLONG: '名字太长了',
  ENOTDIR: '路径里有一级是文件，不是文件夹',
  EDQUOT: '磁盘配额用完了',
  EIO: '磁盘读写出错',
};

/** As in "ENOSPC: no space left on device, write". */
const DISK = new RegExp(`\\b(${Object.keys(DISK_WORDS).join('|')}): [^,\\n]*, \\w+(?: '[^']*')?(?: -> '[^']*')?`, 'g');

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
  [/spawn (\S+) ENOENT/g, '这台电脑上找不到程序 $1'],
  [/spawn (\S+) EACCES/g, '没有权限运行 $1'],
  [/net::ERR_INTERNET_DISCONNECTED/g, '电脑没有联网'],
  [/net::ERR_\w+/g, '连不上网络'],
];

/** A text for people, in which whatever the system has said of a failed connection or a disk is told in words. */
export const inWords = (text: string): string =>
  WORDS.reduce((told, [said, words]) => told.replace(said, words), String(text ?? '')).replace(
    DISK,
    (_said, code: string) => DISK_WORDS[code]!,
  );
