import { publish } from '../../../shell/modules/page/modules';
import { registerPage } from '../../../shell/ui/page/pages';
import { calcBMI } from '../shared/body';
import { deleteBodyRecord, getBodyRecords, loadBodyStats, saveBodyStats, upsertBodyRecord } from './records';
import { initBodyPage, renderBodyStatsView } from './view';

export function registerBody(): void {
  registerPage({ route: 'exercise', section: 'exercise-module', enter: initBodyPage });
  publish('ExerciseModule', {
    loadBodyStats,
    saveBodyStats,
    getBodyRecords,
    upsertBodyRecord,
    deleteBodyRecord,
    calcBMI,
    renderBodyStatsView,
  });
}
