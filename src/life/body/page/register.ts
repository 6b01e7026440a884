import { publish } from '../../../shell/modules/page/modules';
import { registerPage } from '../../../shell/ui/page/pages';
import { calcBMI } from '../shared/body';
import { deleteBodyRecord, getBodyRecords, loadBodyStats, saveBodyStats, upsertBodyRecord } from './records';
import { initBodyPage, renderBodyStatsView } from './view';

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
  registerPage({ route: 'exercise', section: 'exercise-module', enter: initBodyPage });
}
