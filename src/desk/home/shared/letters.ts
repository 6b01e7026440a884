/** What a release tells the user: a letter of the companion, or a few short notes. */
type ChangelogEntry = { version: string; date: string } & ({ text: string } | { items: readonly string[] });

/** The letter of the release that ships comes first, and only that one is shown. */
export const CHANGELOG: readonly [ChangelogEntry, ...ChangelogEntry[]] = [
  {
    version: 'v0.2.10',
    date: '2026-10-18',
    text: `嗨，是我，Lorwen。
不管我们是刚认识，还是已经一起过了好些日子，我都想先说一句：欢迎你来。这里能写日记、记账、列任务，也能只是坐下来跟我说说话。你写下的东西都存在你自己的电脑上。这一版，我添了这些。

🔮 每天一份小运势
首页多了「今日运势」。告诉我你的生日，或者自己挑一个星座，每天就能看到几句提醒和一点学习上的小建议。当个乐子看就好，日子还是你自己过出来的。

🛡️ 设置里有了安全中心
Agent 帮你动电脑之前，哪些可以直接做、哪些要先问你、哪些绝对不行，都由你在这里定。它做过什么，也一笔一笔记着，随时能翻。

⏰ 定时任务好懂多了
不用再琢磨那些看不懂的时间写法，选「每天」「每周」，再挑个钟点就行。任务还会记住上次做到哪儿，下次接着来。

📚 连续学习
完成一件任务，或者写一篇日记，这一天就算数。连着几天，我会多攒一些硬币。断了也没关系，哪天回来，就从哪天重新数。

🌱 还有一些小地方
番茄钟、知识卡和每天的小进步，现在都汇在首页的「今日成长」里。窗口开着过夜也不要紧，第二天早上看到的就是新的一天。

——Lorwen，今天也在这儿等你 ✦`,
  },
];

/** Instead of what is new: to somebody who has just come, all of it is. */
export const WELCOME = `嗨，初次见面，我是Lorwen。
我就住在这台电脑里，陪你写日记、记账、列任务，也陪你说说话。

📔 你写下的，都在你自己这里
日记、账单和任务存在这台电脑上，没有账号，也不用登录。

🌱 先做一件小事吧
写一篇日记，一句话也算。现在就能写，什么都不用设置。

☕ 别的都不急
哪天想和我聊天，或者想让 Agent 帮你做电脑上的活儿，点右上角的问号，我一样一样讲给你听。

——Lorwen，在这儿陪着你 ✦`;

interface Letter {
  paragraphs: string[];
  /** Without the dashes before it. */
  signOff: string;
}

/** Paragraphs are parted by empty lines; the last one is the sign-off. */
export function letterOf(text: string): Letter {
  const paragraphs = text.split('\n\n');
  const signOff = (paragraphs.pop() ?? '').replace(/^——\s*/, '');
  return { paragraphs, signOff };
}
