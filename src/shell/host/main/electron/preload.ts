/*
 * Gives the page a `lorwen` object whose messages and questions go to the main process over one
 * fixed channel each, the real channel name travelling as an argument; events come back over a
 * third.
 */
import { contextBridge, ipcRenderer, webUtils } from 'electron';
import { createPageBridge } from '../../../bridge/shared/page-bridge';
import { EVENT_CHANNEL, INVOKE_CHANNEL, SEND_CHANNEL } from './channels';

contextBridge.exposeInMainWorld(
  'lorwen',
  createPageBridge({
    send: (channel, args) => ipcRenderer.send(SEND_CHANNEL, channel, args),
    invoke: async (channel, args) => {
      const answer: { value?: unknown; error?: string } = await ipcRenderer.invoke(INVOKE_CHANNEL, channel, args);
      // Electron would put its own words before an error thrown across `invoke`, so failures come
      // as data and are thrown here.
      if (answer.error !== undefined) throw new Error(answer.error);
      return answer.value;
    },
    filePath: async (file) => webUtils.getPathForFile(file),
    onEvent: (deliver) => {
      ipcRenderer.on(EVENT_CHANNEL, (_event, channel: string, args: unknown[]) => deliver(channel, args));
    },
  }),
);
