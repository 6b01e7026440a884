// The main process answers while the page's other scripts are still on their way.
import { bridge } from '../../bridge/page/bridge';

const answer = bridge?.ipc.invoke('store-load-all');
answer?.catch(() => {}); // The store asks again.
Object.assign(globalThis, { lorwenEarlyData: answer });
