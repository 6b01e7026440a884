/*
 * Connects the body section to the shell: its functions are published as one object and
 * initBodyPage is the enter step of its route.
 */
import { publish } from '../../../shell/modules/page/modules';
import { registerWayBack } from '../../../shell/recycle/page/trash';
import { registerPage } from '../../../shell/ui/page/pages';
import { calcBMI } from '../shared/body';
import { deleteBodyRecord, getBodyRecords, loadBodyStats, saveBodyStats, upsertBodyRecord } from './records';
import { initBodyPage, renderBodyStatsView } from './view';
import { restoredItem } from './weekly-plan';

export const ExerciseModule = {
  loadBodyStats,
  saveBodyStats,
  getBodyRecords,
  upsertBodyRecord,
  deleteBodyRecord,
  calcBMI,
  renderBodyStatsView,
};

export function registerBody(): void {
  publish('ExerciseModule', ExerciseModule);
  // The key must equal the type that deleteItem gives its discarded entries in weekly-plan.ts.
  registerWayBack('planItem', restoredItem);
  registerPage({ route: 'exercise', section: 'exercise-module', enter: initBodyPage });
}
