// The page of the companion's own window on the desktop.
import { registerEngine } from '../../companion/engine/page/engine';
import { startFloatPage } from '../../companion/float-window/page/float-page';

registerEngine();
startFloatPage();
