import { numberOf } from '../../../base/dom/page/read-fields';
import { showQuestion } from '../../../shell/ui/page/dialogs';
import { currentWeight } from '../shared/goals';
import { type FormName, fieldOf } from './fields';
import { getBodyRecords } from './records';

/** Whether a weight that is far from the last one is no slip: scales show 斤, too. `stored`: what the record holds already. */
export async function isWeightMeant(form: FormName, stored: number | null = null): Promise<boolean> {
  const weight = numberOf(fieldOf(form, 'weight'));
  const last = currentWeight(getBodyRecords());
  if (!weight || !last || weight === stored || Math.abs(weight - last) < last / 4) return true;
  const isLikeJin = Math.abs(weight / 2 - last) < last / 10;
  const hint = isLikeJin ? `如果称的是斤，写成「${weight}斤」就会换算好。` : '';
  return showQuestion(`上次是 ${last} kg，这次填的是 ${weight} kg。${hint}就按 ${weight} kg 存吗？`, '体重差得有点多');
}
