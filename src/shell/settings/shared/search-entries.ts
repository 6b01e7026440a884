/*
 * Holds the table of settings that the settings search can find and flattens it once, when the
 * module loads, into the list that `searchSettings` takes. Rows are grouped by page, so a page's
 * key is written once and a row needs only its own three texts. A page without rows is allowed and
 * adds nothing to the list. The order of pages and rows carries over into the list. Because the
 * search sorts by score alone and leaves equal ones as they were, a row's place here decides which
 * of two equally good matches is shown first.
 */
import type { SettingsPage } from './pages';
import type { SearchEntry } from './search';

/** By page: element to land on, name, other words for it. A further setting becomes findable with a row here. */
const SETTINGS: Partial<Record<SettingsPage, readonly (readonly [id: string, label: string, aliases: string])[]>> = {
  models: [
    ['ai-base-url', 'API Base URL', 'api地址、接口地址、baseurl、接口、服务商地址、openai、deepseek'],
    ['ai-api-key', 'API Key', '密钥、秘钥、apikey、api key、key'],
    ['ai-model', '模型名称', '模型、model、大模型、模型名'],
    [
      'ai-utility-base-url',
      '小工具模型',
      '小工具、工具模型、压缩模型、双模型、后台模型、utility、摘要模型、便宜模型、省钱',
    ],
    [
      'settings-model-presets',
      '模型列表',
      '多模型、模型列表、模型切换、多供应商、供应商、预设、预置、deepseek、通义、千问、智谱、kimi、豆包、ollama、测试连接、切换模型',
    ],
    [
      'ai-thinking-default',
      '默认开启思考',
      '思考、推理、深度思考、思考过程、reasoning、思维链、思考开关、开启思考、思考模式',
    ],
    [
      'settings-network-proxy',
      '网络代理',
      '代理、网络代理、proxy、代理服务器、代理地址、http代理、https代理、系统代理、直连、翻墙、科学上网',
    ],
  ],
  extensions: [
    ['search-api-key', '网页搜索 Key', '博查、搜索key、bocha、搜索增强、搜索api、firecrawl、tavily、serper'],
    [
      'settings-mcp-presets',
      'MCP 扩展',
      'mcp、mcp扩展、mcp预置、扩展、插件、外部工具、外部能力、context7、高德地图、高德、amap、firecrawl、网页抓取、oauth、mcp服务器',
    ],
  ],
  persona: [
    ['settings-persona-mode', '人格模式', '人格、人设、性格、persona、学姐、自定义人格'],
    ['persona-template-editor', '人格模板', '人格模板、人格编辑、人格设定、改人格、语气、persona.md、人格文件'],
  ],
  'agent-run': [
    ['agent-max-turns', '最大轮数', '轮数、步数、maxturns、循环次数'],
    ['agent-timeout', '超时时间', '超时、timeout、时长'],
    ['agent-system-prompt', '系统提示词', '提示词、systemprompt、人设、指令'],
    [
      'settings-agent-autonomy',
      'Agent 自主性',
      '自主性、写入确认、命令确认、执行确认、确认卡、弹窗确认、批量授权、自动执行、免确认、谨慎、自动、权限',
    ],
    ['settings-share-card', '分享卡片', '分享、分享卡片、对话卡片、长图、生成分享、转发、晒图、卡片宽度、配色、截图'],
  ],
  'agent-backup': [
    ['settings-file-backup', '文件备份', '备份、文件备份、恢复文件、还原文件、保留期、checkpoint、备份列表'],
  ],
  'security-audit': [
    [
      'settings-security-simple-card',
      '安全防护',
      '安全、防护、防护强度、安全中心、安全防护、档位、宽松、严格、审计、安全审计、操作记录、拦截记录、篡改、哈希链、security、audit',
    ],
  ],
  profile: [
    ['settings-mbti', 'MBTI', 'mbti、性格类型、人格类型'],
    ['settings-user-name', '昵称', '名字、称呼、nickname、叫什么、真名、username、我是谁、我的名字、告诉agent'],
    ['settings-user-profile', '个人简介', '简介、自我介绍、profile、关于我、个人背景'],
    ['settings-user-job', '职业 / 身份', '职业、工作、身份、occupation、干什么的、做什么的'],
    ['settings-birthday-month', '生日', '生日、birthday、出生月份、生辰'],
    ['settings-birth-year', '出生年份', '出生年份、birthyear、年份、星座、运势、zodiac、年龄'],
    ['settings-chronotype', '作息型', '作息、夜猫子、早起鸟、早睡、睡眠、chronotype'],
    ['settings-comfort-style', 'emo 时的安慰方式', '安慰、emo、情绪、倾听、心情不好、comfort'],
    ['settings-avoid-topics', '雷区话题', '雷区、不想聊、避讳、敏感话题'],
  ],
  weather: [
    ['settings-province', '所在地区', '地区、城市、省份、所在地、位置、定位'],
    ['settings-weather', '天气数据源', '天气、weather、天气源、和风、open-meteo'],
    ['qweather-api-key', '和风天气 Key', '和风、qweather、天气key'],
  ],
  general: [
    ['settings-notification-policy', '通知策略', '通知、提醒、notification、桌面通知、弹窗、notify、通知设置'],
    ['settings-window-size', '窗口尺寸', '窗口、窗口大小、尺寸、分辨率'],
    ['settings-theme-skin', '主题皮肤', '主题、皮肤、换肤、手账、手绘、theme、skin、经典暖陶'],
    ['settings-bgm-autoplay', 'BGM 自动播放', '背景音乐、bgm、音乐、自动播放'],
    // The first sound's notice calls the place 学习奖励.
    ['settings-sfx-on', '学习音效', '音效、声音、提示音、音量、学习奖励'],
    ['settings-autostart-toggle', '开机自启', '自启动、开机启动、登录启动、autostart'],
    ['settings-float-layer', '浮标层级', '浮标、置顶、alwaysontop、层级、桌面浮标、覆盖'],
  ],
  memory: [['settings-memory-bank', '记忆银行', '记忆、memory、ai记忆、事实记忆、对话记忆']],
  data: [
    ['settings-permissions', '数据访问权限', '权限、授权、数据权限、读取权限、ai权限'],
    ['settings-export', '导出数据', '导出、备份、export'],
    ['settings-import', '导入数据', '导入、import、恢复数据'],
    ['settings-trash', '回收站', '回收站、trash、已删除'],
    ['settings-clear', '清空数据', '清空、删除全部'],
  ],
  pet: [
    [
      'settings-pet-card',
      '养成与命运扭蛋',
      '养成、宠物、扭蛋、命运扭蛋、抽蛋、硬币、喂食、浮标、角色形象、Lorwen形象、打扮间',
    ],
  ],
  about: [['settings-about', '关于 / 检查更新', '关于、版本、更新、update、version']],
};

/**
 * The cast is needed because `Object.entries` gives its keys as plain strings; the type of
 * `SETTINGS` already holds them to page keys. Aliases are cut at `、` and nowhere else, so `api
 * key` with its blank stays one alias, and a list separated by commas would become a single long
 * one. The row `settings-trash` under `data` turns into the page `data`, the label `回收站` and the
 * aliases `回收站`, `trash` and `已删除`. Repeating the label among the aliases changes no result, since
 * an alias has to score higher than the label to be reported.
 */
export const SEARCH_ENTRIES: readonly SearchEntry[] = Object.entries(SETTINGS).flatMap(([page, settings]) =>
  settings.map(([id, label, aliases]) => ({ id, page: page as SettingsPage, label, aliases: aliases.split('、') })),
);
