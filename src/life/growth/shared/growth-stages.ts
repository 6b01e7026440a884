/** From the top: the growth force from which a stage holds. */
const STAGES = [
  { from: 130, name: '引领成长' },
  { from: 110, name: '蜕变之路' },
  { from: 90, name: '稳步前行' },
  { from: 70, name: '渐入佳境' },
  { from: 50, name: '成长萌芽' },
  { from: 0, name: '蓄势待发' },
];

/** Where the ring of the growth force is full. */
export const FULL_FORCE = 130;

export function stageOf(force: number): { name: string; hint: string } {
  const place = STAGES.findIndex((stage) => force >= stage.from);
  const next = STAGES[place - 1];
  const hint = next ? `距下一阶段 ${next.from - Math.round(force)} 点` : '保持这个节奏，你已经走得很稳';
  return { name: STAGES[place]!.name, hint };
}

export function trendOf(force: number): '↑' | '→' | '↓' {
  if (force >= 60) return '↑';
  return force <= 45 ? '↓' : '→';
}
