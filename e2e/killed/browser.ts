// Opens a page in the agent's browser and prints "open".
import { BrowserManager } from '../../src/agent/tools/browser/main/browser-manager';

const page = await new BrowserManager().pageFor();
await page.loadHtml('<p>开着</p>');
console.log('open');
setInterval(() => {}, 1000);
