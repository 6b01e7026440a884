/** What the emotions of each group are called, and what they look like; each in Chinese and in English. */
export const EMOTION_TEXTS = {
  life: `
00 睡眠 Sleeping
双眼闭成细线，右上角飘起几个 z，头微微低着，只剩缓缓的呼吸。
Eyes shut to thin lines, sleep letters drift up at the top right, the head is a little lowered, with only a slow breath.
01 唤醒 Waking
眼睛从紧闭慢慢睁开，迷迷糊糊地眨了几下，一大一小，然后回到待机。
Eyes open slowly from shut with a couple of groggy, uneven blinks, then idle.
02 待机放空 Idle
往左看看，再往右看看，每边都停一会儿；偶尔放个小特效、转个圈或蹦一下。
Looks left, then right, lingering on each side; now and then a signature effect, a spin or a bounce.
03 好奇 Curious
睁大、平静和扫视的眼形快速轮换，歪着头，嘴巴张成小小的 o。
Wide, calm and scanning eyes alternate quickly, with a tilted head and a small o-shaped mouth.
04 发呆 Spacing Out
半闭的眼睛慢慢变化，两只眼各看各的，嘴巴缩成一个小点，偶尔蹦一下。
Half-closed eyes change slowly, each looking its own way, over a tiny dot of a mouth; a bounce now and then.
05 加载苏醒 Booting
两只眼睛缓缓轮流亮起，像系统在一项一项启动。
The two eyes light up in slow alternation, like a system starting item by item.
06 休眠 Dormant
眼睛困得半睁半闭，几乎一动不动，只有极轻的呼吸。
Drowsy, half-open eyes, almost still, with the faintest breathing.
07 抖动唤醒 Shake Awake
全身抖个不停，紧闭的眼睛一只接一只睁开，然后回到待机。
The whole body trembles while the shut eyes open one after the other, then idle.
`,
  emotion: `
10 开心 Happy
眉开眼笑，咧着嘴，身体轻轻地上下晃，偶尔放个小特效。
Smiling eyes and a grin while the body bobs lightly; now and then a signature effect.
11 疑惑 Puzzled
眯起眼睛歪着头，两眼一大一小，嘴巴弯弯扭扭。
Squinting eyes, one bigger than the other, a tilted head and a wavy mouth.
12 失落 Down
困倦的眼睛往下沉，目光低垂，嘴角也耷拉下来。
Drowsy eyes sink with a lowered gaze, and the mouth turns down.
13 惊讶 Surprised
眼睛一下子瞪得老大，再慢慢缓过来，眉毛高高扬起，嘴巴张开。
Eyes pop wide in an instant and settle, brows shoot up, and the mouth falls open.
14 害羞 Shy
目光悄悄溜到一边，脸色在一秒半里慢慢泛红，小嘴微微嘟起。
The gaze slips to one side while the colour rises over a second and a half, with a small pout.
15 疲惫 Tired
眼皮沉沉地半睁着，满眼困意，目光越来越低。
Heavy, half-open lids over drowsy eyes, and a sinking gaze.
16 专注 Focused
眼神专注，两眼微微向中间靠，身体几乎不动。
Focused eyes draw slightly together, and the body is almost still.
17 慌张 Panicked
瞪大的眼睛变个不停，目光四处乱窜，嘴巴发颤，全身都在抖。
Wide eyes change fast, the gaze darts, the mouth wavers, and the whole body quivers.
18 无奈 Resigned
眯着眼往斜上方一翻，头一歪，嘴巴抿成一条线。
Squinting eyes roll up and to the side, with a cocked head and a flat mouth.
19 满意 Satisfied
直直看着前方，眼睛一上一下，稳稳地点着头。
Looks straight ahead while the eyes nod up and down in a steady rhythm.
20 困惑 Confused
两眼一大一小，眯来眯去，目光怎么也对不到一处。
Squinting eyes of unequal size whose gazes never line up.
21 生气 Angry
皱着眉瞪着眼，脸在四分之一秒里涨红，久久不退，身体气得发抖。
Glaring eyes under knitted brows; the face flushes within a quarter second and stays so, and the body trembles.
`,
  agent: `
30 思考中 Thinking
眼里写满思索，目光在高处来回巡视，几点微光绕着头转。
Thinking eyes, a gaze that patrols up high, and motes circling the head.
31 接收任务 Receiving
飞快地眨一下眼，身子微微一挺，像点头说收到了。
One quick blink and a slight swell, like a nod of receipt.
32 处理中忙碌 Busy
眼神专注，目光一小圈一小圈地转个不停。
Focused eyes, with the gaze looping in small circuits.
33 任务完成 Done
眉开眼笑，咧着嘴，放出庆祝的特效，撒下一把彩纸。
Smiling eyes and a grin, with a celebratory effect and confetti.
34 出错 Error
瞪大眼睛，脸色闪了两下，停在警示色上，眉头拧成一团。
Wide eyes and knotted brows; the face flashes twice and stays on the alert colour.
35 等待输入 Listening
竖起耳朵般的眼神，目光轻轻地上下移动。
Listening eyes, with the gaze sweeping gently up and down.
36 联网加载 Loading
左眼右眼轮流眨，像信号在两头之间跳来跳去。
Left and right eye blink in turn, like a signal hopping between two ends.
37 复述回忆 Recalling
倾听的眼形慢慢变换，目光飘向上方，像在记忆里翻找。
Listening eyes change slowly, and the gaze drifts up as if searching memory.
38 拒绝/受限 Refusing
目光低垂斜向一旁，嘴角下撇，一上来就坚决地摇头。
A lowered, sidelong gaze, a downturned mouth, and a firm shake of the head on entry.
39 输出回复 Replying
眼睛像在读字，嘴巴随着输出的节奏一张一合。
Reading eyes, while the mouth opens and closes in the rhythm of the output.
40 检索资料 Searching
阅读的眼形飞快变换，目光从一边快速扫到另一边。
Reading eyes change fast, and the gaze sweeps quickly from side to side.
41 停止终止 Powering Off
眼睛渐渐合拢，缩到半闭，然后定住不动。
Closing eyes shrink to half-closed and freeze.
`,
};
