import { publish } from '../../../shell/modules/page/modules';
import { calcBMI } from '../shared/body';
import { deleteBodyRecord, getBodyRecords, loadBodyStats, saveBodyStats, upsertBodyRecord } from './records';
import { initBodyPage, renderBodyStatsView } from './view';

export function registerBody(): void {
  publish('initExerciseModule', initBodyPage);
  publish('ExerciseModule', {
    init: initBodyPage,
    loadBodyStats,
    saveBodyStats,
    getBodyRecords,
    upsertBodyRecord,
    deleteBodyRecord,
    calcBMI,
    renderBodyStatsView,
  });
}
