/*
 * Registers the search words of three settings pages: under an element's id stands the name of the
 * setting, then further words for it in one string, joined by 、. None of the calls passes `load`
 * or `fill`, so for these entries there is nothing to bring or fill when their page is shown.
 */
import { registerSettingsCards } from './cards';

/** The settings' own: of the window and the person. */
export function registerOwnCards(): void {
  registerSettingsCards({
    page: 'general',
    words: {
      'settings-notification-policy': ['通知策略', '通知、提醒、notification、桌面通知、弹窗、notify、通知设置'],
      'settings-window-size': ['窗口尺寸', '窗口、窗口大小、尺寸、分辨率'],
      'settings-theme-skin': ['主题皮肤', '主题、皮肤、换肤、手账、手绘、theme、skin、经典暖陶'],
      'settings-bgm-autoplay': ['BGM 自动播放', '背景音乐、bgm、音乐、自动播放'],
      'settings-sfx-on': ['学习音效', '音效、声音、提示音、音量'],
      'settings-autostart-toggle': ['开机自启', '自启动、开机启动、登录启动、autostart'],
      'settings-float-layer': ['浮标层级', '浮标、置顶、alwaysontop、层级、桌面浮标、覆盖'],
    },
  });
  // Seven of these ids are also the ones by which the profile form finds its fields, so renaming
  // one here means renaming it there. The birthday is entered under its month alone.
  registerSettingsCards({
    page: 'profile',
    words: {
      'settings-mbti': ['MBTI', 'mbti、性格类型、人格类型'],
      'settings-user-name': ['昵称', '名字、称呼、nickname、叫什么、真名、username、我是谁、我的名字、告诉agent'],
      'settings-user-profile': ['个人简介', '简介、自我介绍、profile、关于我、个人背景'],
      'settings-user-job': ['职业 / 身份', '职业、工作、身份、occupation、干什么的、做什么的'],
      'settings-birthday-month': ['生日', '生日、birthday、出生月份、生辰'],
      'settings-birth-year': ['出生年份', '出生年份、birthyear、年份、星座、运势、zodiac、年龄'],
      'settings-chronotype': ['作息型', '作息、夜猫子、早起鸟、早睡、睡眠、chronotype'],
      'settings-comfort-style': ['emo 时的安慰方式', '安慰、emo、情绪、倾听、心情不好、comfort'],
      'settings-avoid-topics': ['雷区话题', '雷区、不想聊、避讳、敏感话题'],
    },
  });
  registerSettingsCards({
    page: 'about',
    words: {
      'settings-about': ['关于 / 检查更新', '关于、版本、更新、update、version'],
    },
  });
}
