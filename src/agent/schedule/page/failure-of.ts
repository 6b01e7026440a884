import { errorMessage } from '../../../base/data/shared/objects';

export type Changed = { success: true } | { success: false; error: string };

/** Why the main process didn't change a job, in words for the user; null when it did. */
export async function failureOf(request: Promise<Changed>): Promise<string | null> {
  const error = await request.then((answer) => (answer.success ? null : answer.error), errorMessage);
  return error === null ? null : error || '未知错误';
}
