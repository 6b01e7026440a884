// What the main window's page holds, in the order in which it registers. Then the boot starts it.
import '../../shell/ui/page/dialogs';
import '../../shell/ui/page/images';
import '../../shell/ui/page/motion/motion';
import '../../shell/ui/page/popups';
import '../../shell/ui/page/sound/bgm';
import '../../shell/ui/page/sound/sfx';
import '../../shell/ui/page/text';
import '../../shell/ui/page/toast';
import { registerMcp } from '../../agent/mcp/page/register';
import { registerMemory } from '../../agent/memory/page/register';
import { registerSchedule } from '../../agent/schedule/page/register';
import { registerSecurity } from '../../agent/security/page/register';
import { registerSkills } from '../../agent/skills/page/register';
import { registerWorkbench } from '../../agent/workbench/page/register';
import { registerContext } from '../../chat/context/page/register';
import { registerConversation } from '../../chat/conversation/page/register';
import { registerModels } from '../../chat/models/page/register';
import { registerCompanion } from '../../companion/engine/page/register';
import '../../shell/ui/page/typewriter';
import { registerFloatLinks } from '../../companion/float-window/page/register';
import { registerGacha } from '../../companion/gacha/page/register';
import { registerPet } from '../../companion/pet/page/register';
import { registerHome } from '../../desk/home/page/register';
import { registerPhoneSync } from '../../desk/phone-sync/page/register';
import { UserID } from '../../desk/phone-sync/page/user-id';
import { registerSearch } from '../../desk/search/page/register';
import { registerWeather } from '../../desk/weather/page/register';
import { registerWorkMode } from '../../desk/work-mode/page/register';
import { registerAccounting } from '../../life/accounting/page/register';
import { registerBody } from '../../life/body/page/register';
import { registerCalendar } from '../../life/calendar/page/register';
import { registerFocus } from '../../life/focus/page/register';
import { registerGrowth } from '../../life/growth/page/register';
import { registerHoroscope } from '../../life/horoscope/page/register';
import { registerKnowledge } from '../../life/knowledge/page/register';
import { registerLifeDesign } from '../../life/life-design/page/register';
import { registerMedia } from '../../life/media/page/register';
import { registerMemo } from '../../life/memo/page/register';
import { registerReflection } from '../../life/reflection/page/register';
import { registerStickyNotes } from '../../life/sticky-notes/page/register';
import { registerStudy } from '../../life/study/page/register';
import { registerDataTransfer } from '../../shell/backup/page/register';
import { registerPageLog } from '../../shell/log/page/forward-errors';
import { registerTrash } from '../../shell/recycle/page/register';
import { registerSettings } from '../../shell/settings/page/register';
import { boot, type PageFeature } from '../../shell/start/page/boot';
import { registerFrame } from '../../shell/ui/page/register';
import { registerUpdatePrompts } from '../../shell/updates/page/register';

/**
 * This order is independent of that of the imports above: `registerPageLog` is imported late and
 * yet stands first. The imported modules have all been evaluated by the time the list is built, so
 * what they do on loading comes before any `register`. The functions are handed over uncalled, and
 * building the list registers nothing. An import without an entry here leaves its feature
 * unregistered. The phone sync is the one entry with a `prepare`; `UserID.init` is passed as a
 * bare function, so a call through the entry does not supply `UserID` as its `this`.
 */
const FEATURES: readonly PageFeature[] = [
  { name: '日志', register: registerPageLog },
  { name: '页面框架', register: registerFrame },
  { name: '形象', register: registerCompanion },
  { name: '扭蛋', register: registerGacha },
  { name: '回收站', register: registerTrash },
  { name: '成长', register: registerGrowth },
  { name: '专注', register: registerFocus },
  { name: '每日一省', register: registerReflection },
  { name: '记录', register: registerMemo },
  { name: '书影音', register: registerMedia },
  { name: '便利贴', register: registerStickyNotes },
  { name: '思维链', register: registerWorkMode },
  { name: 'AI 模型', register: registerModels },
  { name: '聊天', register: registerConversation },
  { name: '人格', register: registerContext },
  { name: 'MCP', register: registerMcp },
  { name: 'Agent', register: registerWorkbench },
  { name: '技能库', register: registerSkills },
  { name: '安全中心', register: registerSecurity },
  { name: '定时任务', register: registerSchedule },
  { name: '记忆', register: registerMemory },
  { name: '手机同步', register: registerPhoneSync, prepare: UserID.init },
  { name: '首页', register: registerHome },
  { name: '天气', register: registerWeather },
  { name: '搜索', register: registerSearch },
  { name: '数据管理', register: registerDataTransfer },
  { name: '设置', register: registerSettings },
  { name: '更新提示', register: registerUpdatePrompts },
  { name: '记账', register: registerAccounting },
  { name: '规划', register: registerStudy },
  { name: '身体数据', register: registerBody },
  { name: '日历', register: registerCalendar },
  { name: '星座', register: registerHoroscope },
  { name: '知识库', register: registerKnowledge },
  { name: '人生设计', register: registerLifeDesign },
  { name: '养成', register: registerPet },
  { name: '桌面浮标', register: registerFloatLinks },
];

// Has to stay below the list: `FEATURES` is a constant, and reading it before its line has run
// would throw. The promise is dropped on purpose, as nothing in this module waits for the end of
// the boot; an `await` would stretch the module's own evaluation until then.
void boot(FEATURES);
