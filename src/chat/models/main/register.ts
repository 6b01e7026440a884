/*
 * Connects the bridge's channels to `PageCalls`, `askService` and the HEIC job. A single
 * `PageCalls` serves asking, reading and stopping, because a call is found again by its id in that
 * instance.
 */
import { runJob } from '../../../base/process/main/jobs';
import { proxiedFetch } from '../../../shell/settings/main/proxy';
import type { MainContext } from '../../../shell/start/main/context';
import { askService } from './ask-service';
import { PageCalls } from './page-calls';

const HEIC_MS = 60_000;

/** What pages want of models and their services leaves from here, through the user's proxy. */
export function registerModelCalls(context: MainContext, fetch = proxiedFetch(context)): void {
  const { bridge, store } = context;
  const calls = new PageCalls(store, fetch);
  // Needs the asking window as well, since the window's end stops its calls; reading and stopping
  // go by id alone.
  bridge.handleFrom('model-ask', (asker, id, question) => calls.ask(asker, id, question));
  bridge.handle('model-read', (id) => calls.read(id));
  bridge.listen('model-stop', (id) => calls.stop(id));
  bridge.handle(
    'heic-to-jpeg',
    (dataUrl) => runJob('heic-to-jpeg', dataUrl, { timeoutMs: HEIC_MS }) as Promise<string>,
  );
  bridge.handle('service-ask', (question) => askService(question, fetch));
}
