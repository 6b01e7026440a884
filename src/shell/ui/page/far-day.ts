import { showToast } from './toast';

const FAR_YEARS = 100;

/**
 * Whether a date field holds a day that nobody means, which the user is then asked to look at: "26/12/31", typed into
 * one, is a day of the year 2612.
 */
export function isDayTooFar(field: HTMLInputElement): boolean {
  const year = Number(field.value.slice(0, 4));
  if (!field.value || Math.abs(year - new Date().getFullYear()) <= FAR_YEARS) return false;
  field.focus();
  showToast(`日期写成了 ${year} 年，再看一眼？`, 'warning');
  return true;
}
