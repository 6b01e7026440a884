// Runs before anything is drawn, while the other scripts are still on their way.
import '../../shell/store/page/early-data';
import '../../shell/start/page/root-theme';
