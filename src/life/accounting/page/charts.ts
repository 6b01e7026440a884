/*
 * Draws two canvas charts: the trend of income and expenses over six months, and a donut of the
 * expenses in the shown period. Both ask getStatistics anew at each drawing and hold no figures
 * between two of them. What does last is which trend lines are switched on, changed by a click on
 * the legend. Drawing starts from renderCharts after a change of data or view, or from the size
 * watchers that bindCharts sets up.
 */
import { monthNumber, shiftMonth } from '../../../base/data/shared/days';
import { roundTo } from '../../../base/data/shared/numbers';
import {
  type CanvasPage,
  chartFont,
  drawAtEverySize,
  drawDot,
  drawGrid,
  drawLine,
  drawMessage,
  getCanvasCtx,
  type Point,
} from '../../../base/dom/page/canvas';
import { byId, setPressed } from '../../../base/dom/page/elements';
import { categoryOf, yuan } from '../shared/transactions';
import { shown, shownPeriod, thisMonth } from './period';
import { getCategories, getStatistics, getTransactions } from './transactions';

const COLORS = 10;
/** To many people red and green look the same: the lines differ in their form, too. */
const LINES = [
  { type: 'income', color: 'var(--color-success)', dashes: [] },
  { type: 'expense', color: 'var(--color-danger)', dashes: [8, 5] },
] as const;
type Line = (typeof LINES)[number]['type'];

/**
 * At least one line stays on, because chooseLine switches on the clicked one whatever else it
 * does.
 */
const visible: Record<Line, boolean> = { income: true, expense: true };

/** The same in every chart and period, also for what is no category any more. */
export function categoryColors(): (category: string) => string {
  const booked = getTransactions().flatMap((record) => (record.type === 'expense' ? [categoryOf(record)] : []));
  // The Set drops repeats and keeps the first place of a name, so offered categories come first
  // and names found only in records follow. With ten colours, place 12 gives 12 % 10 + 1 = 3, the
  // same colour as place 2. An unknown name falls back to place 0.
  const places = new Map([...new Set([...getCategories().expense, ...booked])].map((name, place) => [name, place]));
  return (category) => `var(--chart-${((places.get(category) ?? 0) % COLORS) + 1})`;
}

/** Expenses by category, the largest first. */
export function rankedCategories(breakdown: Record<string, number>): [string, number][] {
  return Object.entries(breakdown).sort(([, a], [, b]) => b - a);
}

/** On the next frame, when a page that was just shown has its layout. */
export function renderCharts(): void {
  requestAnimationFrame(() => {
    renderTrendChart();
    renderPieChart();
  });
}

const MARGIN = { top: 20, right: 30, bottom: 30, left: 55 };
const MONTHS = 6;

/** The six months up to this one, whatever month is shown. */
function renderTrendChart() {
  const canvas = getCanvasCtx('trend-chart');
  if (!canvas) return;
  const months = Array.from({ length: MONTHS }, (_, index) => {
    // Index 0 shifts by -5 and index 5 by 0, so the current month stands last, at the right edge.
    const month = shiftMonth(thisMonth(), index - MONTHS + 1);
    return { label: `${monthNumber(month)}月`, ...getStatistics(`month-${month}`) };
  });
  // Both types count here even when one line is hidden, so the scale stays put when a line is
  // switched off.
  const max = Math.max(...months.flatMap((month) => [month.income, month.expense]));
  // This must come before y is used, which divides by max.
  if (max === 0) return drawMessage(canvas, '最近半年还没有账单，记一笔就能看到趋势');
  const x = (index: number): number =>
    MARGIN.left + ((canvas.width - MARGIN.left - MARGIN.right) * index) / (MONTHS - 1);
  const plotHeight = canvas.height - MARGIN.top - MARGIN.bottom;
  // Canvas heights grow downwards, hence the subtraction: max lands on the top margin and 0 on the
  // lower edge of the plot.
  const y = (value: number): number => MARGIN.top + plotHeight - (value / max) * plotHeight;

  drawGrid(canvas, MARGIN, (height) => axisLabel(max * height, max));
  const lines = LINES.filter((line) => visible[line.type]);
  for (const { type, color, dashes } of lines) {
    const points = months.map((month, index) => ({ x: x(index), y: y(month[type]), value: month[type] }));
    // A type without a single amount in six months gets no line, instead of a flat one along zero.
    if (points.every((point) => point.value === 0)) continue;
    canvas.ctx.strokeStyle = canvas.colorOf(color);
    canvas.ctx.fillStyle = canvas.colorOf(color);
    canvas.ctx.setLineDash(dashes);
    drawLine(canvas.ctx, points, 2.5);
    // The count is of lines switched on, not of lines drawn: while both are on, no amounts are
    // written, even if one was skipped as all zero.
    drawMonths(canvas.ctx, points, lines.length === 1);
  }
  drawMonthNames(canvas, months, x);
}

/** In thousands once the values reach them. */
function axisLabel(value: number, max: number): string {
  if (value === 0) return '¥0';
  // The unit follows max and not the value, so one axis does not mix plain amounts with thousands.
  // With a max of 3000, 1500 reads ¥1.5k and 600 reads ¥0.6k; from a max of 1,000,000 on the
  // decimal is dropped.
  if (max < 1000) return `¥${Math.round(value)}`;
  return `¥${roundTo(value / 1000, 1).toFixed(max < 1_000_000 ? 1 : 0)}k`;
}

interface MonthPoint extends Point {
  value: number;
}

function drawMonths(ctx: CanvasRenderingContext2D, points: MonthPoint[], withValues: boolean): void {
  ctx.font = chartFont(11);
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  // Where the text to the right begins, less a gap of 4. A text 40 wide at x 300 sets it to 276: a
  // neighbour of the same width at 250 ends at 270 and fits, one at 260 would end at 280 and keeps
  // just its dot.
  let free = Number.POSITIVE_INFINITY;
  for (const { x, y, value } of points.toReversed()) {
    drawDot(ctx, { x, y }, 4);
    const text = yuan(value);
    const half = ctx.measureText(text).width / 2;
    // In a narrow window the newest values have the room.
    if (!withValues || value === 0 || x + half > free) continue;
    ctx.fillText(text, x, y - 12);
    free = x - half - 4;
  }
}

function drawMonthNames(
  { ctx, height, ink }: CanvasPage,
  months: { label: string }[],
  x: (index: number) => number,
): void {
  ctx.fillStyle = ink;
  ctx.font = chartFont(11);
  ctx.textAlign = 'center';
  ctx.textBaseline = 'top';
  for (const [index, month] of months.entries()) ctx.fillText(month.label, x(index), height - 22);
}

const DONUT = { y: 80, radius: 58, hole: 32 };
const LEGEND_Y = DONUT.y + DONUT.radius + 40;

/** The expenses of the month or the year that is shown. */
function renderPieChart() {
  const canvas = getCanvasCtx('pie-chart');
  if (!canvas) return;
  const { ctx, width } = canvas;
  const entries = rankedCategories(getStatistics(shownPeriod()).categoryBreakdown);
  const total = entries.reduce((sum, [, amount]) => sum + amount, 0);
  // An empty period stops here, since the shares below are divided by total.
  if (total === 0) return drawMessage(canvas, shown.view === 'monthly' ? '本月暂无支出数据' : '这一年还没有支出');
  const ofCategory = categoryColors();
  const colorOf = (category: string): string => canvas.colorOf(ofCategory(category));
  // Starts at twelve o'clock and runs clockwise; a first share of 0.25 ends at angle 0, which is
  // three o'clock.
  let angle = -Math.PI / 2;
  entries.forEach(([category, amount]) => {
    const end = angle + (amount / total) * 2 * Math.PI;
    drawSlice(canvas, { start: angle, end, share: amount / total, color: colorOf(category) });
    angle = end;
  });
  // The slices reach the centre, so the hole is cut after all of them. This mode erases what the
  // dot covers, and without the switch back the legend would erase as well.
  ctx.globalCompositeOperation = 'destination-out';
  drawDot(ctx, { x: width / 2, y: DONUT.y }, DONUT.hole);
  ctx.globalCompositeOperation = 'source-over';
  drawPieLegend(canvas, entries, colorOf);
}

interface Slice {
  start: number;
  end: number;
  share: number;
  color: string;
}

function drawSlice({ ctx, width, ink, colorOf }: CanvasPage, { start, end, share, color }: Slice): void {
  const centre = width / 2;
  ctx.beginPath();
  // A single slice has no edges.
  if (share < 1) ctx.moveTo(centre, DONUT.y);
  ctx.arc(centre, DONUT.y, DONUT.radius, start, end);
  ctx.closePath();
  ctx.fillStyle = color;
  ctx.fill();
  // An edge in the colour of the surface looks like a narrow gap between neighbouring slices.
  ctx.strokeStyle = colorOf('var(--color-surface)');
  ctx.lineWidth = 2;
  ctx.stroke();
  // Below 4 percent a slice gets no pointer and no figure, as labels of thin neighbours would run
  // into each other.
  if (share < 0.04) return;

  const middle = (start + end) / 2;
  // Labels in the right half extend to the right and those in the left half to the left, away from
  // the donut.
  const side = Math.cos(middle) >= 0 ? 1 : -1;
  const at = (radius: number): [number, number] => [
    centre + Math.cos(middle) * radius,
    DONUT.y + Math.sin(middle) * radius,
  ];
  const [x, y] = at(DONUT.radius + 18);
  ctx.beginPath();
  ctx.moveTo(...at(DONUT.radius + 3));
  ctx.lineTo(x, y);
  ctx.lineTo(x + 6 * side, y);
  ctx.strokeStyle = color;
  ctx.lineWidth = 1;
  ctx.stroke();
  ctx.fillStyle = ink;
  ctx.font = chartFont(11);
  ctx.textAlign = side > 0 ? 'left' : 'right';
  ctx.textBaseline = 'middle';
  ctx.fillText(`${Math.round(share * 100)}%`, x + 8 * side, y);
}

/** In one row; what finds no room is left out and stands in the list of categories. */
function drawPieLegend(
  { ctx, width, ink }: CanvasPage,
  entries: [string, number][],
  colorOf: (category: string) => string,
): void {
  ctx.font = chartFont(11);
  ctx.textAlign = 'left';
  ctx.textBaseline = 'middle';
  let x = 8;
  entries.forEach(([name, amount]) => {
    const text = `${name} ${yuan(amount)}`;
    const textWidth = ctx.measureText(text).width;
    // The return skips just this entry, so a shorter one further down can still take the room.
    if (x + textWidth + 16 > width) return;
    ctx.fillStyle = colorOf(name);
    ctx.fillRect(x, LEGEND_Y - 4, 7, 7);
    ctx.fillStyle = ink;
    ctx.fillText(text, x + 10, LEGEND_Y);
    x += textWidth + 20;
  });
}

/** A click shows one line alone, and both again. */
function chooseLine(clicked: Line): void {
  const other = clicked === 'income' ? 'expense' : 'income';
  // With both on, a click on income leaves income alone; a second click finds it alone and brings
  // expense back. A click on expense while income is alone swaps the two.
  const alone = visible[clicked] && !visible[other];
  visible[clicked] = true;
  visible[other] = alone;
  for (const item of legendItems()) setPressed(item, visible[item.dataset.type as Line]);
  renderTrendChart();
}

const legendItems = (): NodeListOf<HTMLElement> =>
  byId('finance-module')!.querySelectorAll<HTMLElement>('.legend-item');

export function bindCharts(): void {
  for (const item of legendItems()) item.addEventListener('click', () => chooseLine(item.dataset.type as Line));
  drawAtEverySize('trend-chart', renderTrendChart);
  drawAtEverySize('pie-chart', renderPieChart);
}
