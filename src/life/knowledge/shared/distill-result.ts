/** video, pending: a card that waits for its content was stored. */
export type DistillRunResult =
  | { ok: true; card: { title: string } }
  | { ok: true; video: true }
  | { ok: true; pending: true; error: string }
  | { ok: false; error: string };

/** How a run is told to the user; `done` stands in front of the new card's title. */
export function distillNotice(
  result: DistillRunResult,
  done = '已蒸馏成卡',
): [text: string, type: 'success' | 'warning' | 'error'] {
  if (!result.ok) return [result.error || '蒸馏失败', 'error'];
  if ('video' in result) return ['已收入待补，视频蒸馏二期上线后可补炼', 'success'];
  if ('pending' in result) return ['本次没蒸馏成功，已存待补卡（稍后可重试蒸馏）', 'warning'];
  return [result.card.title ? `${done}：${result.card.title}` : '已蒸馏成知识卡', 'success'];
}
