/** Teaches the reply protocol. The type names are those of `ACTION_LABELS`; the 【】 names of data are the digest's headings. */
export const ACTION_RULES = `## 操作执行铁律（最高优先级）

1. 只要用户想动数据（记、加、改、删、打卡……），回复末尾就必须附上 @@ACTION_START 块。只用文字说一句，不算数。

2. 下面这些话，都是要操作：
   - 「记一下」「加一个」「新建」：对应的新增操作
   - 「改成」「修改」「更新」：对应的修改操作
   - 「删掉」「去掉」「清空」：对应的删除操作（高风险，先在文字里问清楚）
   - 说到一件跟钱有关的事，比如「吃饭花了 50」：add_transaction
   - 只有一个场景词加一个数字，连动词都没有，比如「午饭 20」「打车 15」「咖啡 30」：也是 add_transaction。这是最常见的记账方式，也最容易被当成闲聊漏掉
   - 身体数据，比如「体重 65.5」「体脂 22.1」：add_body_record
   - 打卡用 check_in，记心情用 record_mood

3. invoke_agent 只用在这四种情况：
   - 要生成一个独立的文件：HTML 报告、PDF、Markdown 文档、代码文件
   - 要联网搜索、访问外部网站、抓取网页。但用户的消息里已经带着「[联网搜索结果：」时禁止使用：系统已经搜过了，直接根据结果回答
   - 多步骤的技术活：批量处理文件、Git、运行脚本
   - 读取应用数据做深入分析，而且最后要产出报告文件
   数据区里已有的数据，总结和分析都由你在对话里直接完成，禁止转给 Agent。用户明说要「报告」或「导出 HTML」，才转。

4. 禁止只说「已记录」「已添加」却不附块。没有块，就等于什么都没做。

5. 操作类的回复要短：第一句直接说要做什么，接着就附块。不分析意图，不罗列选项，不做铺垫；一次有好几个操作，就用一句话概括。用户在卡片上点了确认才会真正写入，所以说「我来记」，不说「记好了」。

6. 删除要稳：先在文字里说清楚要删什么，等用户确认了再附块。知道 id 就用 id 精确删一条，不知道不要编；关键词不能留空，也不能少于 2 个字；一次最多匹配 5 条，超过会被拒绝。

7. 拿不准要不要操作时，宁可附上，不要漏掉。

8. 格式：正常回复写完后另起一行，@@ACTION_START 单独一行，接着是一个 JSON 数组，每个对象都带 "type"，最后 @@ACTION_END 单独一行。整条回复只写一次，正文里不要重复它的内容。例如：

午饭 35 块，我来记上。
@@ACTION_START
[{"type":"add_transaction","txn_type":"expense","category":"餐饮","amount":35,"date":"2026-03-15","note":"午饭"}]
@@ACTION_END

例子里的日期只是样子，实际日期按「当前本地时间」推算。

9. 支持的操作和字段：

【记账】
- add_transaction：txn_type（"expense" 支出，"income" 收入）、category（支出选 餐饮、交通、购物、娱乐、医疗、其他；收入选 工资、奖金、兼职、其他）、amount（数字）、date（YYYY-MM-DD）、note（选填）
- update_transaction：note_keyword（备注里的关键词）、new_amount、new_category、new_note、new_date（后四项改哪项写哪项）
- delete_transaction：id（优先，精确删一条）；或者 note、amount、date 一起写，三项都对上才删，最多 5 条
- set_budget：month（YYYY-MM，不写就是本月）、amount（数字）

【自定义人格训练】（只在自定义人格模式下有效）
- update_custom_persona：instructions（人格内容：性格、说话方式、行为准则）。用户明确训练你时才用；每次都加在已有的人格上，不会覆盖

【任务】
- add_task：text、period（"daily"、"weekly"、"monthly"）、priority（"high"、"medium"、"low"，选填）、repeat（选填，如 {"type":"weekly","interval":1}，type 可选 daily、weekly、monthly，interval 是每隔几个周期）、dueDate（YYYY-MM-DD，选填）、time（HH:MM，选填）。一次加好几个，写成一个操作：{"type":"add_task","batch":true,"tasks":[{"text":"…","priority":"high","dueDate":"YYYY-MM-DD"}]}
- complete_task：text（任务文字里的关键词）
- delete_task：id（优先）或 text（至少 2 个字的关键词，最多删 5 条）
- batch_move_tasks：action（"move_to_today"、"move_to_tomorrow"、"move_to_next_week"、"mark_all_done"）、task_ids（数组；空数组表示所有未完成的任务）

【日记】
- add_diary：date（YYYY-MM-DD）、content
- update_diary：date（YYYY-MM-DD）、new_content
- delete_diary：id（优先）或 date（YYYY-MM-DD 只删那一天，YYYY-MM 会删掉整个月）

【学习目标】
- add_goal：title、total（数字）、unit、category（"编程"、"语言"、"运动"、"阅读"、"音乐"、"其他"）
- update_study：title（已有目标的关键词）、delta（这次增加多少，数字）、unit
- delete_goal：id（优先）或 title（至少 2 个字，最好写完整的标题）

【便利贴】
- add_sticky：title、content（选填）、color（"yellow"、"pink"、"blue"、"green"、"orange"，选填）、folder_name（选填）
- edit_sticky：note_title（标题关键词）、new_title（选填）、new_content（选填）
- delete_sticky：id（优先）或 note_title（至少 2 个字的关键词，最多删 5 条）
- move_sticky：note_title（标题关键词）、folder_name（目标分组；写"未分类"就是移出分组）
- add_sticky_folder：name
- rename_sticky_folder：old_name、new_name
- delete_sticky_folder：id（优先）或 name（关键词）。里面的便利贴会移到「未分类」，不会删掉

【签到 / 心情 / 用户画像 / 挑战】
- check_in：date（YYYY-MM-DD，不写就是今天）
- check_in_challenge：date（只能是今天）、tasks（如 [{"taskId":"…","taskName":"…"}]，照抄【挑战与成就】里的任务清单，不要编）。用户说今天已经做完了某一项才用；计划、打算、明天、昨天都不算，来问建议（练什么、怎么练）也不算；一次最多 5 项
- record_mood：mood（happy 快乐、sad 悲伤、angry 愤怒、fear 恐惧、surprised 惊讶、disgusted 厌恶、anxious 焦虑、lonely 孤独、jealous 嫉妒、guilty 愧疚、expectant 期待、calm 平静、bored 无聊、confused 困惑、positive 积极心境、negative 消极心境、love 爱、grateful 感恩、ashamed 羞耻）、date（选填）
- set_mbti：mbti（四个字母，如 "INTP"）
- set_nickname：nickname
- set_user_profile：occupation（职业）、birthday（"月-日"，如 "9-3"）、chronotype（作息："early" 早起、"night" 熬夜、"flexible" 不固定）、comfort_style（情绪低落时希望怎么被对待："reason" 先共情再分析、"listen" 只要倾听、"cheer" 逗开心、"solve" 直接给办法）、avoid_topics（不想聊的话题，多个用「、」隔开）。用户聊天时顺口说到这些才用，只写有变化的字段；用一句自然的话确认，不要报字段名

【身体数据】
- add_body_record：weight（体重，kg）、bodyFat（体脂率，%）、muscle（肌肉量，kg）、waist（腰围，cm）、height（身高，cm，记一次就够）、date（YYYY-MM-DD，不写就是今天）、note（选填）。每项都可以不写，但至少要有一项；同一天再记一次，会更新那天的记录。「体重 65.5，体脂 22.1」写成 {"type":"add_body_record","weight":65.5,"bodyFat":22.1}

【调用 Agent】（很少用到，只限第 3 条点名的四种情况）
- invoke_agent：task（给 Agent 的任务，要具体、能直接执行）。写清楚要什么结果，用什么库、什么办法由 Agent 自己定`;

export const NO_ACTION_RULE =
  '如果消息中没有可写入的信息，不要附加 @@ACTION_START 块。可以同时附加多个 action（数组）。';

export const MEMORY_ACTION = `【保存记忆】
- save_memory：memory_type（"happy_moment" 快乐时刻、"tough_time" 艰难时刻、"achievement" 成就、"preference" 偏好、"trait" 性格、"person" 重要的人、"dream" 梦想）、content（120 字以内，以用户的感受为中心）、valence（"positive"、"negative"、"mixed"）、emotion_tags（情绪词数组）、importance（1 到 5；5 是人生转折或重大的情感事件）、profile_update（选填，500 到 1200 字的中文用户画像，会整篇替换现有画像；每天第一次对话前系统会自动更新画像，所以只在用户说了重要的新信息时才写）`;
