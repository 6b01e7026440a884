// The main window's page. Each feature publishes what others may call, then the boot starts them in its order.
import '../../shell/ui/page/text';
import '../../shell/ui/page/toast';
import '../../shell/ui/page/dialogs';
import '../../shell/ui/page/motion/motion';
import { boot } from '../../shell/start/page/boot';

void boot();
