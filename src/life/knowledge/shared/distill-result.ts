import { LIMITS } from './card';

/**
 * video, pending: a card that waits for its content was stored. `hasText`: it can be distilled from the card. `replaced`:
 * what the card held before is in the recycle bin.
 */
export type DistillRunResult =
  | { ok: true; card: { title: string }; replaced?: boolean; isCut?: boolean }
  | { ok: true; video: true }
  | { ok: true; pending: true; hasText: boolean; error: string }
  | { ok: false; error: string };

/** How a run is told to the user; `done` stands in front of the new card's title. */
export function distillNotice(
  result: DistillRunResult,
  done = '已蒸馏成卡',
): [text: string, type: 'success' | 'warning' | 'error'] {
  if (!result.ok) return [result.error || '蒸馏失败', 'error'];
  if ('video' in result) return ['已收入待补，视频蒸馏二期上线后可补炼', 'success'];
  if ('pending' in result) return [pendingNotice(result), 'warning'];
  const { card, replaced, isCut } = result;
  const notice = [
    card.title ? `${done}：${card.title}` : '已蒸馏成知识卡',
    replaced && '原来的内容放进了回收站，想要还能恢复',
    isCut && `原文太长，只读了前 ${LIMITS.source} 字`,
  ];
  return [notice.filter(Boolean).join('。'), isCut ? 'warning' : 'success'];
}

/** A missing or refusing model is the user's to mend: the reason says so. */
function pendingNotice({ hasText, error }: { hasText: boolean; error: string }): string {
  const reason = error.replace(/[。.]$/, '');
  return hasText
    ? `没蒸馏成功：${reason}。已存待补卡，之后打开它点「重新蒸馏」`
    : `没取到正文：${reason}。已存待补卡，也可以改贴文字或截图`;
}
