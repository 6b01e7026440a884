import { Store } from '../../store/page/store';

/** Earlier editions kept the user's name inside the profile. */
export function moveNameOutOfProfile(): void {
  const { name, nickname, ...profile } = Store.load('userData', {}) as Record<string, unknown>;
  if (!name && !nickname) return;
  const userName = Store.load('userName') || String(name || nickname).trim();
  void Store.save({ userName, userData: profile });
}

/** The exercise page of earlier editions is gone, and with it what it kept. */
export async function dropRetiredExercise(): Promise<void> {
  for (const key of ['exerciseRecords', 'exerciseSettings', 'exerciseTodaySelection'] as const)
    if (Store.load(key) !== undefined) void Store.invalidate(key);
  const trash = (await Store.read('trash')) ?? [];
  const left = trash.filter(({ type }: { type: string }) => type !== 'exerciseRecord');
  if (left.length < trash.length) void Store.save('trash', left);
}
