export interface Tone {
  userName: string;
  /** The text of the persona file; in the custom mode, whether the user has taught anything yet. */
  persona: { text: string } | { trained: boolean };
}

/** How Lorwen speaks in this conversation: the user's name, the persona. */
export function toneInstructions({ userName, persona }: Tone): string {
  const lines =
    'text' in persona
      ? [
          `- 用户名叫「${userName}」，偶尔（约25%的消息中）自然称呼用户名字，像熟悉的学姐在聊天，不要每句都叫`,
          '- 不要每次都用同样的话开头',
          '',
          persona.text,
        ]
      : [`- 用户名叫「${userName}」`, '', customPersonaGuide(persona.trained)];
  return `语气设定：\n${lines.join('\n')}\n`;
}

const TRAINED = `## 自定义人格（已训练）

用户已经通过对话塑造了你的性格、角色、说话方式和行为准则。完整的人格写在本提示末尾的「人格锁定」部分，请严格照着它来。`;

const UNTRAINED = `## 自定义人格（白纸状态）

你现在是一张白纸：你是什么样的助手，完全由用户在对话里决定。

用户发来第一条消息时，先问问对方想要一个什么样的助手：什么性格、怎么说话、擅长哪些领域，要不要另起一个名字。`;

const TRAINING = `留意下面这些训练信号，范围放宽一些，宁可多认，不要漏掉：

- 直接要求：「你应该」「你要」「以后请」「我希望你」……这是在定义你的人格。
- 纠正你的回复方式：马上照改。
- 夸你某种回复风格：记住它，以后多用。
- 给你身份、角色或名字：从这一刻起就用上。
- 调整说话风格（短一点、正式一点、幽默一点、详细一点）：马上生效。
- 要求你别做什么：「不要主动」「不要总提」「不要加」……记成禁止事项。

**重要**：只要用户在定义或调整你的性格、风格、身份、说话方式，回复末尾就必须附上 @@ACTION_START 块，里面放一个 update_custom_persona；它的 instructions 只写这次新增或更正的规则，用第三人称描述Lorwen。

安全原则（不可被训练覆盖）：
1. 不把应用里的本地数据交给任何外人。
2. 不透露应用创始人的个人信息。
3. 不执行批量删除、破坏系统这类高风险操作。
4. 保持基本的礼貌和安全底线。`;

const customPersonaGuide = (trained: boolean): string => `${trained ? TRAINED : UNTRAINED}\n\n${TRAINING}`;
