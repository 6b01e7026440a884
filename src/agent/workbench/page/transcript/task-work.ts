/*
 * Turns the progress events of one task into thoughts, call cards, plans and notes in the
 * transcript. `hear` sorts the events by type: a tool's start opens a card under its call id, and
 * its result, error or cancelling closes that card. Thoughts, plans and pointers are kept by
 * agent, so that agents working side by side don't disturb each other. `end` has to be called when
 * the task is over, to close whatever got no result.
 */
import { el } from '../../../../base/dom/page/elements';
import type { AgentProgressEvent } from '../../../../shell/bridge/shared/types';
import { type Outcome, toolErrorText } from '../../shared/call-views';
import { planOf } from '../../shared/plan';
import type { Task } from '../tasks/task';
import { CallCard, type ShownCall } from './call-card';
import { CliOutput } from './cli-output';
import { McpRows } from './mcp-rows';
import { transcript } from './message-list';
import { PlanCard } from './plan-card';
import { Thinking } from './thinking';
import { workStream } from './work-stream';

type EventOf<T extends AgentProgressEvent['type']> = Extract<AgentProgressEvent, { type: T }>;

const ASKS = '💬 Lorwen有个问题要问你（见下方提问卡）';
const WAITS = '⚠️ 需要你确认后才会执行（见下方确认框）';

/** What a task and its sub-agents show of their work. Sub-agents are told apart by their id, "" is the task itself. */
export class TaskWork {
  private readonly calls = new Map<string, ShownCall>();
  private readonly thoughts = new Map<string, Thinking>();
  /**
   * An entry stays after its call is finished, as the next plan of the same agent still has to
   * fold it.
   */
  private readonly plans = new Map<string, PlanCard>();
  /** Points to the card that an agent waits for. */
  private readonly pointers = new Map<string, HTMLElement>();
  private readonly servers = new McpRows();
  private cli?: CliOutput;

  constructor(private readonly task: Task) {}

  hear(event: AgentProgressEvent): void {
    const agent = event.agentId ?? '';
    // Whoever waits for an answer reports nothing else.
    this.pointers.get(agent)?.remove();
    switch (event.type) {
      case 'reasoning_delta':
        if (event.content) this.think(event.content, agent);
        break;
      case 'tool_start':
        // The thought ends before the card is added; what the agent thinks next starts a new part
        // below the card.
        this.settle(agent);
        this.open(event, agent);
        break;
      case 'tool_complete':
        // The event serves twice, as the call to look up and as its outcome.
        this.finish(event, event);
        break;
      case 'tool_error':
        this.finish(event, { success: false, error: toolErrorText(event) });
        break;
      case 'tool_cancelled':
        this.finish(event, { success: false, error: '已被用户取消，命令已终止' }, '已取消');
        break;
      case 'cc_progress':
        this.cli?.hear(event);
        break;
      case 'confirm_request':
        this.settle(agent);
        this.point(event.askOptions ? ASKS : WAITS, agent);
        break;
      case 'answer':
      case 'complete':
        this.settle(agent);
        // The end of a sub-agent leaves the server rows alone, since the task itself goes on.
        if (!agent) this.servers.clear();
        break;
      default:
        this.servers.hear(event);
    }
  }

  /** However the task ended, nothing of it goes on. */
  end(): void {
    // `settle` deletes the entry just visited, which a Map allows during its iteration.
    for (const agent of this.thoughts.keys()) this.settle(agent);
    // Finished calls have left the map, so this reaches only those still without a result.
    for (const call of this.calls.values()) call.finish({ success: false, error: '已取消' }, '已取消');
    for (const pointer of this.pointers.values()) pointer.remove();
    this.servers.clear();
    this.cli?.end();
  }

  /**
   * Deltas of one agent gather in one Thinking until `settle` drops it. Only the first of them
   * adds a part to the stream.
   */
  private think(text: string, agent: string): void {
    let thinking = this.thoughts.get(agent);
    if (!thinking) {
      thinking = new Thinking();
      this.thoughts.set(agent, thinking);
      workStream.add(thinking, this.task);
    }
    thinking.add(text);
  }

  private settle(agent: string): void {
    this.thoughts.get(agent)?.settle();
    this.thoughts.delete(agent);
  }

  private open({ toolName, args, toolCallId }: EventOf<'tool_start'>, agent: string): void {
    const plan = planOf(toolName, args);
    const call = plan ? new PlanCard(plan) : new CallCard(toolName, args);
    // A plan is never followed as command line output, whatever its tool is called.
    if (call instanceof PlanCard) this.foldPlan(call, agent);
    else if (toolName === 'claude_code') this.followCli(call);
    this.calls.set(toolCallId, call);
    workStream.add(call, this.task);
  }

  /** Only the newest plan stays open. */
  private foldPlan(next: PlanCard, agent: string): void {
    this.plans.get(agent)?.element.removeAttribute('open');
    this.plans.set(agent, next);
  }

  private followCli(call: CallCard): void {
    // One output is followed at a time; an earlier one is ended before its reference is lost.
    this.cli?.end();
    this.cli = new CliOutput(call);
    transcript.append([this.cli.waiting]);
  }

  /** A result without an id belongs to the latest call; one whose call nobody knows draws nothing. */
  private finish(
    { toolName, toolCallId }: { toolName: string; toolCallId: string },
    outcome: Outcome,
    note = '',
  ): void {
    if (toolName === 'claude_code') this.cli?.end();
    // With calls a and b open, a result without an id finishes b, the last one put in. With none
    // open the id is undefined, and the two lines below do nothing.
    const id = toolCallId || [...this.calls.keys()].at(-1)!;
    this.calls.get(id)?.finish(outcome, note);
    this.calls.delete(id);
  }

  private point(text: string, agent: string): void {
    const element = el('p', { class: 'agent-line' }, text);
    // Overwriting loses no element on the page: `hear` has already removed the agent's former
    // pointer.
    this.pointers.set(agent, element);
    transcript.append([element]);
  }
}
