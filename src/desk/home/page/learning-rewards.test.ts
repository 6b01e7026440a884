// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { expect, test, vi } from 'vitest';
import { modules } from '../../../shell/modules/page/modules';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { disk } from '../../../shell/store/page/test-disk';
import { followLearning } from './learning-rewards';

test('a learning day is praised once its coins are on the disk', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Writes the coins as part of the call, so that the refusal of petState reaches the code that
  // waits for them.
  const rewardStreak = vi.fn((coins: number) => {
    void keep({ petState: { coins } as never });
    return coins;
  });
  modules.LorwenPet = { rewardStreak } as never;
  followLearning();
  // Noon keeps the date clear of the turn of the day. The 100 ms let the chained writes finish.
  const write = async (date: string) => {
    vi.setSystemTime(new Date(`${date}T12:00:00`));
    void Store.save('diaries', [{ id: date, date, content: '', timestamp: 1 }] as never);
    await vi.advanceTimersByTimeAsync(100);
  };
  // Only the coins are refused: the diary and the streak are still stored, so this day counts.
  disk.refused.add('petState');
  await write('2026-03-02');
  expect(rewardStreak).toHaveBeenCalledOnce();
  expect(document.body.textContent).not.toContain('奖励');
  disk.refused.clear();
  await write('2026-03-03');
  // Two days, since the first was kept although its coins were not. No gacha module is set, so the
  // 15 is the fallback amount, with no milestone added.
  expect(document.body.textContent).toContain('连续学习 2 天，奖励 +15 硬币');
});
