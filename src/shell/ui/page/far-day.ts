import { showToast } from './toast';

const FAR_YEARS = 100;

/**
 * Leads the user back to a date that nobody means: "26/12/31", typed into its field, is a day of the year 2612. false: it
 * may be meant.
 */
export function refuseFarDay(field: HTMLInputElement): boolean {
  const year = Number(field.value.slice(0, 4));
  if (!field.value || Math.abs(year - new Date().getFullYear()) <= FAR_YEARS) return false;
  field.focus();
  showToast(`日期写成了 ${year} 年，再看一眼？`, 'warning');
  return true;
}
