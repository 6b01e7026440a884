/*
 * Runs the settings card for the weather source and the QWeather host and key.
 * refreshWeatherConfigForm() fills it from the store and binds its events the first time. A choice
 * of source saves at once, typing through Autosave, and both end in save(), which fits the key to
 * the host and stores all three values together.
 */
import { byId, onClick } from '../../../base/dom/page/elements';
import { onTyped } from '../../../base/dom/page/fields';
import { bridge } from '../../../shell/bridge/page/bridge';
import { getChoice, onChoice, setChoice } from '../../../shell/settings/page/choices';
import { OtherServices } from '../../../shell/settings/page/other-services';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { Autosave } from '../../../shell/ui/page/autosave';
import { SERVICES } from '../shared/services';
import { loadWeatherConfig } from './settings';

const SOURCES = 'weather-source';
const FIELDS = { host: 'qweather-api-host', key: 'qweather-api-key' } as const;

const fieldOf = (name: keyof typeof FIELDS): HTMLInputElement => byId(FIELDS[name], HTMLInputElement)!;
const autosave = new Autosave(save);
const others = new OtherServices('weather');
let isBound = false;

function showKeyRow(): void {
  byId('qweather-key-row')!.hidden = getChoice(SOURCES) !== 'qweather';
}

/** Each time the card is shown. What is being typed stays. */
export function refreshWeatherConfigForm(): void {
  // Bound once only: the card may be shown many times, and each further binding would add another
  // set of listeners.
  if (!isBound) bindWeatherSourceEvents();
  isBound = true;
  if (autosave.isPending) return;
  const { source, host, key } = loadWeatherConfig();
  setChoice(SOURCES, source);
  fieldOf('host').value = host;
  fieldOf('key').value = key;
  showKeyRow();
  showRefusal();
}

function showRefusal(): void {
  byId('weather-source-status')!.hidden = !Store.load('weatherCache')?.standsIn;
}

function bindWeatherSourceEvents(): void {
  Store.on('weatherCache', showRefusal);
  // The choice saves the fields as they stand, so a save still waiting from typing is cancelled
  // first.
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

/** QWeather gives each account a host of its own. */
function serviceAt(host: string): string {
  const name = host.replace(/^https?:\/\/|\/.*$/gi, '').toLowerCase();
  return /(?:^|\.)qweather(?:api)?\.com$/.test(name) ? 'qweather.com' : name;
}

/** The stored key stays behind with its service, and comes back with it. */
function keyFor(host: string, key: string): string {
  const stored = loadWeatherConfig();
  const [before, now] = [serviceAt(stored.host), serviceAt(host)];
  // The key is left behind only if a stored service gives way to another while the field still
  // holds the stored key. A key typed anew belongs to the new host and stays.
  const isLeft = before !== '' && before !== now && key !== '' && key === stored.key;
  if (isLeft) others.leave(before, { apiKey: key });
  return (!isLeft && key) || (others.comeBack(({ service }) => service === now)?.apiKey ?? '');
}

/**
 * keyFor() compares with the stored host and key, so it has to run before keep() overwrites them.
 */
function save(): void {
  const source = getChoice(SOURCES) === 'qweather' ? 'qweather' : 'open-meteo';
  const isNeeded = source === 'qweather';
  const host = typed('host', isNeeded);
  const key = keyFor(host, typed('key', isNeeded));
  if (fieldOf('key').value.trim() !== key) fieldOf('key').value = key;
  void keep({ weatherSource: source, qweatherApiHost: host, qweatherApiKey: key });
}
