/*
 * Draws a guide page on which small packets keep running between a client node and a model node.
 * Entering takes a part of the guide's scene and sets two repeating sends on it; a packet that
 * arrives makes a ring flash on the node it reached. Leaving stops that part and clears what is
 * still under way.
 */
import { html } from 'lit-html';
import { el } from '../../../../base/dom/page/elements';
import { Motion } from '../../../../shell/ui/page/motion/motion';
import { bodyOf, type GuidePage, part } from './guide-page';
import type { Scene } from './scene';

const REQUEST_MS = 350;
const ANSWER_MS = 800;

/** Questions run along a wire to the model, and answers come back. */
export class WirePage implements GuidePage {
  readonly title = 'API 是Lorwen与 AI 的电话线';
  readonly lead = '接上这根线，我才能听懂你说的话，也才能把想法说给你听。';
  readonly body = bodyOf(html`<div class="guide-wire">
      <div class="guide-node guide-client">Lorwen<small>客户端</small></div>
      <div class="guide-line"><span class="guide-pulse"></span></div>
      <div class="guide-node guide-model">AI<small>大模型</small></div>
    </div>
    <div class="guide-cards">
      <div class="card"><strong>像电话线</strong>连接Lorwen与 AI</div>
      <div class="card"><strong>像钥匙</strong>API Key 证明权限</div>
      <div class="card"><strong>像地址</strong>Base URL 找 AI</div>
    </div>`);
  private wire: Scene | undefined;

  constructor(private readonly show: Scene) {}

  enter(): void {
    // A second enter without a leave would double the stream of packets; with reduced motion the
    // wire stays still.
    if (this.wire || Motion.reduce) return;
    const wire = this.show.part();
    this.wire = wire;
    wire.every(REQUEST_MS, () => this.send(wire, false));
    wire.every(ANSWER_MS, () => this.send(wire, true));
  }

  leave(): void {
    this.wire?.stop();
    this.wire = undefined;
    // Packets and rings are otherwise removed by callbacks of the scene, which has just been
    // stopped.
    for (const left of this.body.querySelectorAll('.guide-packet, .guide-ring')) left.remove();
  }

  private send(wire: Scene, isAnswer: boolean): void {
    const line = part(this.body, '.guide-line');
    const packet = el('span', { class: `guide-packet ${isAnswer ? 'answer' : ''}` });
    line.append(packet);
    const duration = 1 + Math.random() * 0.6;
    const [from, to] = isAnswer ? [line.clientWidth, 0] : [0, line.clientWidth];
    wire.play({
      target: packet,
      duration,
      ease: 'power1.inOut',
      from: { x: from, scale: 0.4, opacity: 0 },
      to: { x: to, scale: 1, opacity: 1 },
    });
    // The duration is in seconds, this delay in milliseconds: 1.3 becomes 1300, so the ring starts
    // as the packet arrives.
    wire.after(duration * 1000, () => {
      packet.remove();
      this.ring(wire, part(this.body, isAnswer ? '.guide-client' : '.guide-model'));
    });
  }

  private ring(wire: Scene, node: HTMLElement): void {
    const ring = el('span', { class: 'guide-ring' });
    node.append(ring);
    wire.play({ target: ring, from: { scale: 0.85, opacity: 1 }, to: { scale: 1.4, opacity: 0 }, duration: 0.5 });
    wire.after(500, () => ring.remove());
  }
}
