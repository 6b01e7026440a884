import { Store } from '../../../shell/store/page/store';
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import { isEndpointComplete, trimEndpoint } from '../shared/endpoint';

/** The model for small background work; null as long as it is not set completely: the main model does it all then. */
export function getAIUtilityModelConfig(): ModelEndpointConfig | null {
  const endpoint = trimEndpoint(Store.load('aiUtilityModel'));
  return isEndpointComplete(endpoint) ? endpoint : null;
}
