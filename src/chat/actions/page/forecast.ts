import { ownValue } from '../../../base/data/shared/objects';
import type { ActionType, ChatAction } from '../shared/actions';
import { assistantForecasts } from './handlers/assistant';
import { bodyForecasts } from './handlers/body';
import { diaryForecasts } from './handlers/diaries';
import type { Forecast, ForecastsOf } from './handlers/handler';
import { moneyForecasts } from './handlers/money';
import { stickyForecasts } from './handlers/sticky-notes';
import { studyForecasts } from './handlers/study';
import { taskForecasts } from './handlers/tasks';

const FORECASTS: ForecastsOf<ActionType> = {
  ...taskForecasts,
  ...diaryForecasts,
  ...studyForecasts,
  ...stickyForecasts,
  ...moneyForecasts,
  ...assistantForecasts,
  ...bodyForecasts,
};

/** Nothing for an action that can't be done now: one before it on the card may still make it possible. */
export function forecast(action: ChatAction): Forecast {
  try {
    return ownValue(FORECASTS, action.type)?.(action) ?? {};
  } catch {
    return {};
  }
}
