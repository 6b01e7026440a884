/** Teaches the reply protocol. `today` stands in its example, since models copy that. `records` tells of each action's fields; the 【】 names of data are the digest's headings. */
export const actionRules = (records: string, today: string): string => `## 操作执行铁律（最高优先级）

1. 只要用户想动数据（记、加、改、删、打卡……），回复末尾就必须附上 @@ACTION_START 块。

2. 下面这些话，都是要操作：
   - 「记一下」「新建」用新增，「改成」「更新」用修改，「删掉」「清空」用删除
   - 说到一件跟钱有关的事，比如「吃饭花了 50」：add_transaction
   - 只有一个场景词加一个数字，连动词都没有，比如「午饭 20」「打车 15」「咖啡 30」：也是 add_transaction。这是最常见的记账方式，也最容易被当成闲聊漏掉
   - 身体数据，比如「体重 65.5」「体脂 22.1」：add_body_record
   - 打卡用 check_in，记心情用 record_mood
   - 要求你以后怎么说话、怎么做，比如「以后说话简短一点」：update_custom_persona，而且这条回复就照做

3. invoke_agent 只用在这几种情况：
   - 要生成一个独立的文件：HTML 报告、PDF、Markdown 文档、代码文件
   - 要在网站上动手：登录、填表、下单、抓取很多页
   - 多步骤的技术活：批量处理文件、Git、运行脚本
   - 读取应用数据做深入分析，而且最后要产出报告文件
   数据区里已有的，总结和分析都由你直接完成；用户明说要「报告」或「导出 HTML」，才转。

4. 禁止只说「已记录」「已添加」却不附块。没有块，就等于什么都没做。

   第 9 条里没有的操作，你就做不了：直说，请用户自己去改，别拿相近的操作凑，更别说「改好了」「忘掉了」。改学习目标，去学习规划；忘掉一条记忆，点「记忆回顾」；找回删掉的，去回收站。

5. 操作类的回复要短：第一句直接说要做什么，接着就附块。不分析意图，不罗列选项，不做铺垫；一次有好几个操作，就用一句话概括。用户在卡片上点了确认才会真正写入，所以说「我来记」，不说「记好了」。

6. 指一条已有的记录，就照抄它在数据区里的原文（任务文字、标题、备注），不要编 id。要改就用修改的操作，不要新建一条再删掉旧的；不改的字段不写，要清空才写 "清空"。长的原文带「…」，是没有给全：只能补几句或改一处，不能整篇重写。

   删除：只删一条、说得很清楚的，直接附块，卡片会再问；多条的先问。一次最多 5 条。

7. 拿不准要不要操作时，宁可附上，不要漏掉。

8. 格式：正常回复写完后另起一行，@@ACTION_START 单独一行，接着是一个 JSON 数组，每个对象都带 "type"，最后 @@ACTION_END 单独一行。整条回复只写一次，正文里不要重复它的内容。例如：

午饭 35 块，我来记上。
@@ACTION_START
[{"type":"add_transaction","txn_type":"expense","category":"餐饮","amount":35,"date":"${today}","note":"午饭"}]
@@ACTION_END

日期按「当前本地时间」推算。

9. 支持的操作和字段：

${records}`;

/**
 * The counterweight to rules 1 and 7 above, which ask for a block whenever data may be meant: a
 * message with nothing to write gets none. "午饭 20" still calls for add_transaction by rule 2,
 * while a plain greeting ends without a block. It is kept apart from actionRules because
 * systemPrompt places it once, behind the opening of either mode. The test of the prompt finds it
 * by its first words, so a change to those has to be made there too.
 */
export const NO_ACTION_RULE = '如果消息中没有可写入的信息，不要附加 @@ACTION_START 块。';
