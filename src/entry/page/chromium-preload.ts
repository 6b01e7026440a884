// Put into every page of the Chromium host before its own scripts.
import '../../shell/host/page/chromium-preload';
import '../../shell/store/page/early-data';
