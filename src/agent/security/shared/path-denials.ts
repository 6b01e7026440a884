/**
 * Says which access level permits which file operation, and words the refusal when one is not
 * permitted. A denial reason is either a special case, such as 'env_file', or the access level
 * that was too low. denialOf finds the text by that reason, and for a read-only place the
 * operation decides between the advice for deleting and that for writing.
 */
export type FileOperation = 'read' | 'write' | 'delete';

/** What a tool may do with a path, from the least to the most. The rules of the security centre use the same words. */
export const AccessLevel = {
  BLOCKED: 'blocked',
  READ_ONLY: 'read_only',
  READ_WRITE: 'read_write',
  FULL: 'full',
} as const;
export type AccessLevel = (typeof AccessLevel)[keyof typeof AccessLevel];

/**
 * The levels are written out, not compared by rank, so a new one permits nothing until it is added
 * here. 'blocked' stands in no list.
 */
export const OP_REQUIREMENTS: Readonly<Record<FileOperation, readonly AccessLevel[]>> = {
  read: ['read_only', 'read_write', 'full'],
  write: ['read_write', 'full'],
  delete: ['full'],
};

export const OP_LABELS: Readonly<Record<FileOperation, string>> = { read: '读取', write: '写入', delete: '删除' };

export type DenialReason =
  'env_file' | 'ssh_dir' | 'system_or_app_dir' | 'other_machine' | 'unresolvable-path' | AccessLevel;

interface Denial {
  reason: string;
  suggestion: string;
}

const BLOCKED = {
  env_file: {
    reason: '.env 是密钥配置文件，Lorwen禁止读取、写入或删除它，防止密钥泄露进对话',
    suggestion: '如需确认某个配置项，请让用户自己查看该文件并转述内容',
  },
  ssh_dir: {
    reason: '.ssh 目录存放登录凭据，Lorwen禁止任何访问，防止凭据泄露',
    suggestion: '涉及密钥的操作请让用户手动执行',
  },
  system_or_app_dir: {
    reason: '该路径属于系统保护目录或Lorwen应用自身的安装/运行目录，禁止任何读写删操作',
    suggestion: '请改用工作区内的路径；如确需操作该位置，请让用户手动处理',
  },
  other_machine: {
    reason: '这个路径在另一台电脑上，Windows 只要去找它，就会把用户的登录信息交给那台电脑',
    suggestion: '请让用户先把需要的文件复制到工作区，再接着做',
  },
} satisfies Record<string, Denial>;

/** What the model reads, so that it can go on in another way. */
export function denialOf(op: FileOperation, reason: DenialReason): Denial {
  if (reason === 'unresolvable-path') {
    return {
      reason: `无法解析该路径（链接断裂或权限不足），已按最高防护拒绝${OP_LABELS[op] ?? op}`,
      suggestion: '请改用工作区内确实存在的路径',
    };
  }
  // This level lacks only deletion in OP_REQUIREMENTS, so the text need not look at `op`.
  if (reason === 'read_write') {
    return {
      reason: 'Lorwen的数据目录只允许读写，不允许删除',
      suggestion: '如需清理数据，请让用户在设置页或文件管理器中手动操作',
    };
  }
  // Levels without a text of their own, such as 'blocked', get the one for system folders.
  if (reason !== 'read_only') return BLOCKED[reason as keyof typeof BLOCKED] ?? BLOCKED.system_or_app_dir;
  return op === 'delete'
    ? {
        reason: '路径越界：目标在工作区之外（只读区），删除操作只允许在工作区内进行',
        suggestion: '如需处理外部文件，请先把它复制进工作区再操作；或让用户手动删除',
      }
    : {
        reason: `路径越界：目标在工作区之外（只读区），该位置只允许读取，不允许${OP_LABELS[op] ?? op}/创建`,
        suggestion: '请把目标改到工作区内（使用相对路径）；如确需在工作区外写入，请让用户手动操作',
      };
}
