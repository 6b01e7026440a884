import { byId, onClick } from '../../../base/dom/page/elements';
import { onTyped } from '../../../base/dom/page/fields';
import { bridge } from '../../../shell/bridge/page/bridge';
import { getChoice, onChoice, setChoice } from '../../../shell/settings/page/choices';
import { keep } from '../../../shell/store/page/keep';
import { Autosave } from '../../../shell/ui/page/autosave';
import { SERVICES } from '../shared/services';
import { loadWeatherConfig } from './settings';

const SOURCES = 'weather-source';
const FIELDS = { host: 'qweather-api-host', key: 'qweather-api-key' } as const;

const fieldOf = (name: keyof typeof FIELDS): HTMLInputElement => byId(FIELDS[name], HTMLInputElement)!;
const autosave = new Autosave(save);
let isBound = false;

function showKeyRow(): void {
  byId('qweather-key-row')!.hidden = getChoice(SOURCES) !== 'qweather';
}

/** Each time the card is shown. What is being typed stays. */
export function refreshWeatherConfigForm(): void {
  if (!isBound) bindWeatherSourceEvents();
  isBound = true;
  if (autosave.isPending) return;
  const { source, host, key } = loadWeatherConfig();
  setChoice(SOURCES, source);
  fieldOf('host').value = host;
  fieldOf('key').value = key;
  showKeyRow();
}

function bindWeatherSourceEvents(): void {
  onChoice(SOURCES, () => {
    showKeyRow();
    autosave.cancel();
    save();
  });
  for (const name of ['host', 'key'] as const) onTyped(fieldOf(name), () => autosave.soon());
  onClick('qweather-key-help', () => bridge?.ipc.send('open-external', SERVICES.qweatherHelp));
}

/** With QWeather chosen, an emptied field gets its stored text back: without it there would be no QWeather. */
function typed(name: keyof typeof FIELDS, isNeeded: boolean): string {
  const field = fieldOf(name);
  if (isNeeded && !field.value.trim()) field.value = loadWeatherConfig()[name];
  return field.value.trim();
}

function save(): void {
  const source = getChoice(SOURCES) === 'qweather' ? 'qweather' : 'open-meteo';
  const isNeeded = source === 'qweather';
  void keep({
    weatherSource: source,
    qweatherApiHost: typed('host', isNeeded),
    qweatherApiKey: typed('key', isNeeded),
  });
}
