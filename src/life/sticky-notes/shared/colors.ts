interface StickyColor {
  name: string;
  bg: string;
  /** For a dark theme; both skins are light. */
  bgDark: string;
  border: string;
  tape: string;
}

export const DEFAULT_COLOR = 'yellow';

const YELLOW: StickyColor = { name: '暖黄', bg: '#FFF9C4', bgDark: '#4A3F0B', border: '#FDD835', tape: '#FDD835' };

/** In the order of the colour dots. Notes store the key. */
export const STICKY_COLORS: ReadonlyMap<string, StickyColor> = new Map([
  [DEFAULT_COLOR, YELLOW],
  ['pink', { name: '粉色', bg: '#F8BBD0', bgDark: '#4A202D', border: '#EC407A', tape: '#F48FB1' }],
  ['blue', { name: '蓝色', bg: '#BBDEFB', bgDark: '#1A2D3D', border: '#42A5F5', tape: '#64B5F6' }],
  ['green', { name: '绿色', bg: '#C8E6C9', bgDark: '#1B3A1E', border: '#66BB6A', tape: '#81C784' }],
  ['orange', { name: '橙色', bg: '#FFE0B2', bgDark: '#4A2F0B', border: '#FFA726', tape: '#FFB74D' }],
  ['purple', { name: '紫色', bg: '#E1BEE7', bgDark: '#2D1A33', border: '#AB47BC', tape: '#BA68C8' }],
]);

/** Other writers may store any text as a colour: it shows as yellow. */
export function colorOf(key: string): StickyColor {
  return STICKY_COLORS.get(key) ?? YELLOW;
}
