/*
 * Draws the body metrics over time as lines on a canvas, with chips to choose metrics, a range
 * select and a tooltip under the mouse. Every change ends in drawBodyTrendChart, which reads the
 * records afresh, lays them out as columns of pixel positions and paints from those. The module
 * variables carry the state between draws: the chosen metrics and range go in, while columns and
 * highlighted come out and serve the mouse handlers. The helpers for series and dates read columns
 * too, so columnsOf has to run before them.
 */
import { html, render } from 'lit-html';
import { dayText } from '../../../base/data/shared/day-names';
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
import { byId } from '../../../base/dom/page/elements';
import { byDate } from '../shared/body';
import { BS_METRICS, formatBsValue, type Metric, type MetricKey } from '../shared/metrics';
import { type Trend, type TrendSeries, trendMessage, trendOf } from '../shared/trend';
import { loadBodyStats } from './records';

interface Column {
  date: string;
  x: number;
  points: { metric: Metric; value: number; y: number }[];
}

const MARGIN = { top: 24, right: 40, bottom: 30, left: 50 };
const MAX_LABELLED_DAYS = 10;
/** Days nearer to each other than this many pixels are no longer told apart. */
const CROWDED = 3;
const COURSE_STEP = 10;
/** Values of different lines that would touch stand one above the other. */
const LABEL = { width: 28, height: 13 };
const TOOLTIP_GAP = 12;
const TOOLTIP_EDGE = 4;

const selected = new Set<MetricKey>(['weight']);
let range = '30';
let columns: Column[] = [];
/**
 * Index into columns, or -1 for none; mouse moves compare with it to avoid needless redraws.
 */
let highlighted = -1;

/** Highlights a column when one is given. */
export function drawBodyTrendChart(column = -1) {
  const canvas = getCanvasCtx('bs-trend-chart');
  if (!canvas) return;
  highlighted = column;
  // Emptied before the early return below, so that a chart showing only a message leaves no old
  // columns for the mouse to find.
  columns = [];
  // A draw without a column, as after a new range or size, would leave the tooltip beside a point
  // that has moved.
  if (column < 0) byId('bs-chart-tooltip')?.classList.remove('show');
  // Filtering the fixed list keeps its order, whatever the order in which the chips were switched
  // on.
  const metrics = BS_METRICS.filter((metric) => selected.has(metric.key));
  const { records, heightCm } = loadBodyStats();
  const trend = trendOf(byDate(records), metrics, range, heightCm, new Date());
  const message = trendMessage(metrics, trend);
  if (message) return drawMessage(canvas, message);
  columns = columnsOf(canvas, trend);
  drawGrid(canvas, MARGIN, scaleOf(trend));
  const lines = trend.series.map(({ metric }) => ({ metric, dots: dotsOf(metric) }));
  for (const line of lines) drawSeries(canvas, line);
  drawLabels(
    canvas,
    lines.flatMap(({ metric, dots }) => labelsOf(metric, dots, lines.length === 1)),
  );
  drawDates(canvas);
  // With the default of -1 this is undefined, and nothing is highlighted.
  const shown = columns[column];
  if (shown) drawHighlight(canvas, shown);
}

/** Days stand at even distances, however many lie between them. */
function columnsOf({ width, height }: CanvasPage, { series, dates }: Trend): Column[] {
  // Needs two dates or more, since one would divide by zero. A width of 390 with 4 dates gives
  // (390 - 50 - 40) / 3 = 100, so the columns stand at x = 50, 150, 250 and 350.
  const step = (width - MARGIN.left - MARGIN.right) / (dates.length - 1);
  const plotHeight = height - MARGIN.top - MARGIN.bottom;
  // Shadows the imported byDate inside this function. A Map keeps insertion order, so the columns
  // come out in the order of dates.
  const byDate = new Map(
    dates.map((date, index): [string, Column] => [date, { date, x: MARGIN.left + step * index, points: [] }]),
  );
  for (const { metric, points, low, high } of series)
    for (const { date, value } of points) {
      // Canvas y grows downwards, hence the subtraction. With a height of 254 the plot is 200
      // high; on a scale from 69 to 73 the value 70 lies a quarter up, at 24 + 200 - 50 = 174.
      const y = MARGIN.top + plotHeight - ((value - low) / (high - low)) * plotHeight;
      byDate.get(date)!.points.push({ metric, value, y });
    }
  return [...byDate.values()];
}

/** Lines of several metrics have no scale in common. */
function scaleOf({ series }: Trend): (height: number) => string {
  const [{ low, high }] = series as [TrendSeries];
  // The argument is a share of the scale, not pixels: from 69 to 73, 0.5 gives "71". With several
  // series every label is empty.
  return (height) => (series.length === 1 ? formatBsValue(low + (high - low) * height) : '');
}

interface Dot extends Point {
  value: number;
}

/**
 * Days without this metric give no dot, so its neighbours become adjacent in the list. The
 * comparison is by identity, which holds because columnsOf stores the metric objects of the series
 * themselves.
 */
function dotsOf(metric: Metric): Dot[] {
  return columns.flatMap(({ x, points }) =>
    points.filter((point) => point.metric === metric).map(({ y, value }) => ({ x, y, value })),
  );
}

function drawSeries({ ctx, colorOf }: CanvasPage, { metric, dots }: { metric: Metric; dots: Dot[] }): void {
  ctx.strokeStyle = colorOf(metric.color);
  ctx.fillStyle = ctx.strokeStyle;
  // All columns are equally far apart, so the first two tell the distance for the whole chart.
  const distance = columns[1]!.x - columns[0]!.x;
  if (distance < CROWDED) {
    // Hundreds of days: the single ones faint, their course in front.
    ctx.globalAlpha = 0.3;
    drawLine(ctx, dots, 1);
    ctx.globalAlpha = 1;
    // The narrower the columns, the more dots go into one mean, so that the means stay about
    // COURSE_STEP pixels apart: at 0.8 pixels it is ceil(12.5) = 13 dots.
    drawLine(ctx, courseOf(dots, Math.ceil(COURSE_STEP / distance)), 2.5);
    return;
  }
  drawLine(ctx, dots, 2.5);
  // The radius shrinks with the distance so that neighbours don't overlap: 5 pixels give a radius
  // of 2, and from 8.75 on it stays at 3.5.
  for (const dot of dots) drawDot(ctx, dot, Math.min(3.5, distance / 2.5));
}

/** The means of every `size` days. */
function courseOf(dots: readonly Dot[], size: number): Point[] {
  const mean = (numbers: number[]): number => numbers.reduce((sum, number) => sum + number, 0) / numbers.length;
  // The last part may be shorter and is divided by its own length: 30 dots by 13 make parts of 13,
  // 13 and 4. No dots make no parts, so mean never sees an empty list.
  return Array.from({ length: Math.ceil(dots.length / size) }, (_, index) => {
    const part = dots.slice(index * size, (index + 1) * size);
    return { x: mean(part.map((dot) => dot.x)), y: mean(part.map((dot) => dot.y)) };
  });
}

interface Label extends Dot {
  color: string;
}

/** Of a single line with few days every value, else the last one at the line's end. */
function labelsOf({ color }: Metric, dots: readonly Dot[], isAlone: boolean): Label[] {
  // Centred 20 pixels right of the last dot, a label reaches from 6 to 34 pixels beyond it and so
  // fits into the right margin of 40.
  if (!isAlone || columns.length > MAX_LABELLED_DAYS)
    return dots.slice(-1).map(({ x, y, value }) => ({ x: x + LABEL.width / 2 + 6, y, value, color }));
  return dots.map((dot, place) => {
    const [across, down] = besideLine(dot, dots[place - 1], dots[place + 1]);
    return { x: dot.x + across, y: dot.y + down, value: dot.value, color };
  });
}

/** Where the line leaves room for a value: over a peak, under a hollow, outside of a slope. */
function besideLine({ y }: Point, before?: Point, after?: Point): [across: number, down: number] {
  // A smaller y is higher on the canvas: comesDown means the dot before stands higher, goesUp that
  // the one after does. Undefined marks a missing neighbour.
  const comesDown = before ? before.y < y : undefined;
  const goesUp = after ? after.y < y : undefined;
  // At either end of the line the missing side copies the known one, so a first dot with a rise
  // after it counts as a hollow.
  if ((comesDown ?? goesUp) && (goesUp ?? comesDown)) return [0, LABEL.height];
  // Peaks, level stretches and a dot without neighbours end here, as undefined counts as false.
  if (!comesDown && !goesUp) return [0, -LABEL.height];
  // Only slopes are left. A falling line has its room at the upper right (+18, -6.5), a rising one
  // at the upper left (-18, -6.5).
  return [(comesDown ? 1 : -1) * (LABEL.width / 2 + 4), -LABEL.height / 2];
}

function drawLabels({ ctx, colorOf }: CanvasPage, labels: readonly Label[]): void {
  ctx.font = chartFont(11);
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  ctx.strokeStyle = colorOf('var(--color-surface)');
  ctx.lineWidth = 3;
  const drawn: Point[] = [];
  // The lowest labels are placed first, because a clash only ever moves a label up. At one x,
  // wanted heights of 100, 95 and 90 become 100, 87 and 74.
  for (const { x, y: wanted, value, color } of labels.toSorted((a, b) => b.y - a.y)) {
    let y = wanted;
    for (const other of drawn)
      if (Math.abs(other.x - x) < LABEL.width && Math.abs(other.y - y) < LABEL.height) y = other.y - LABEL.height;
    drawn.push({ x, y });
    ctx.fillStyle = colorOf(color);
    // The outline in the surface colour goes first; drawn after the fill it would cover the
    // digits.
    ctx.strokeText(formatBsValue(value), x, y);
    ctx.fillText(formatBsValue(value), x, y);
  }
}

function drawDates({ ctx, height, ink }: CanvasPage): void {
  const last = columns.length - 1;
  ctx.fillStyle = ink;
  ctx.font = chartFont(11);
  ctx.textBaseline = 'top';
  // The Set drops doubles: with two columns the middle index is 0 again, and that date would be
  // written twice.
  for (const index of new Set([0, Math.floor(last / 2), last])) {
    const { date, x } = columns[index]!;
    // The outer dates are aligned inwards so that they don't stick out past the plot.
    ctx.textAlign = index === 0 ? 'left' : index === last ? 'right' : 'center';
    ctx.fillText(dayText(date), x, height - MARGIN.bottom + 8);
  }
}

function drawHighlight({ ctx, height, ink, colorOf }: CanvasPage, { x, points }: Column): void {
  ctx.strokeStyle = ink;
  ctx.lineWidth = 1;
  ctx.setLineDash([4, 3]);
  ctx.beginPath();
  ctx.moveTo(x, MARGIN.top);
  ctx.lineTo(x, height - MARGIN.bottom);
  ctx.stroke();
  // The dash pattern stays on the context until reset, and the circles below would be dashed as
  // well.
  ctx.setLineDash([]);
  ctx.lineWidth = 2.5;
  ctx.fillStyle = colorOf('var(--color-surface)');
  for (const { metric, y } of points) {
    ctx.strokeStyle = colorOf(metric.color);
    ctx.beginPath();
    ctx.arc(x, y, 5, 0, 2 * Math.PI);
    ctx.fill();
    ctx.stroke();
  }
}

function highlightNearest(event: MouseEvent): void {
  const canvas = event.currentTarget as HTMLCanvasElement;
  const x = event.clientX - canvas.getBoundingClientRect().left;
  let nearest = -1;
  for (const [index, column] of columns.entries())
    if (nearest < 0 || Math.abs(column.x - x) < Math.abs(columns[nearest]!.x - x)) nearest = index;
  if (nearest === highlighted) return;
  drawBodyTrendChart(nearest);
  // The redraw has replaced columns, so the tooltip takes its column from the new array.
  if (nearest >= 0) showTooltip(columns[nearest]!, canvas.clientWidth);
}

function showTooltip({ date, x, points }: Column, width: number): void {
  const box = byId('bs-chart-tooltip')!;
  const rows = points.map(
    ({ metric, value }) =>
      html`<p style="--metric: ${metric.color}">
        <span>${metric.label}</span><b>${[formatBsValue(value), metric.unit].join(' ').trim()}</b>
      </p>`,
  );
  render(html`<time>${dayText(date)}</time>${rows}`, box);
  box.classList.add('show');
  const heights = points.map((point) => point.y);
  // The size is read only after the rows are rendered and the box is shown, because it depends on
  // them.
  const above = Math.min(...heights) - box.offsetHeight - TOOLTIP_GAP;
  // Centred on the column but kept inside the chart: a box of 120 at x = 50 would start at -10 and
  // is moved to 4.
  const left = Math.min(Math.max(x - box.offsetWidth / 2, TOOLTIP_EDGE), width - box.offsetWidth - TOOLTIP_EDGE);
  box.style.left = `${left}px`;
  // Without room above the highest point, the box goes below the lowest one.
  box.style.top = `${above < TOOLTIP_EDGE ? Math.max(...heights) + TOOLTIP_GAP : above}px`;
}

/** The chips are the legend, too. */
function renderChips(): void {
  const chips = BS_METRICS.map(({ key, label, color }) => {
    const isOn = selected.has(key);
    return html`<button
      class="chip ${isOn ? 'active' : ''}"
      type="button"
      style="--metric: ${color}"
      aria-pressed=${isOn}
      @click=${() => toggleMetric(key)}
    >
      ${label}
    </button>`;
  });
  render(chips, byId('bs-metric-chips')!);
}

function toggleMetric(key: MetricKey): void {
  // Set.delete returns false when the key was absent, and only then is it added. The last chip can
  // be switched off too; trendMessage then supplies a hint.
  if (!selected.delete(key)) selected.add(key);
  renderChips();
  drawBodyTrendChart();
}

/**
 * Adds listeners on every call, so it must run only once; initBodyPage sees to that.
 */
export function bindTrendChart(): void {
  const canvas = byId('bs-trend-chart')!;
  const select = byId('bs-range-select', HTMLSelectElement)!;
  renderChips();
  select.addEventListener('change', () => {
    range = select.value;
    drawBodyTrendChart();
  });
  canvas.addEventListener('mousemove', highlightNearest);
  canvas.addEventListener('mouseleave', () => {
    if (highlighted >= 0) drawBodyTrendChart();
  });
  drawAtEverySize('bs-trend-chart', () => drawBodyTrendChart());
}
