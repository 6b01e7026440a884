/*
 * Gathers the growth engine, the attribute tables and the growth views into one object; keys
 * written after the spread win over engine exports of the same name.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { ATTR_META, ATTRS, expForNextLevel, getLevelTitle } from '../shared/attributes';
import * as engine from './growth-engine';
import { renderAttributes, renderGrowthForce, renderLogs } from './growth-views';

export const LifeSim = {
  ...engine,
  ATTRS,
  ATTR_META,
  getTodayString: () => localDateStr(),
  getLevelTitle,
  expForNextLevel,
  renderAttributes,
  renderGrowthForce,
  renderLogs,
};
