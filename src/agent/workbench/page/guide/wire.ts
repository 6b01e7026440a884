import { html } from 'lit-html';
import { el } from '../../../../base/dom/page/elements';
import { Motion } from '../../../../shell/ui/page/motion/motion';
import { bodyOf, type GuidePage, part } from './guide-page';
import type { Scene } from './scene';

const REQUEST_MS = 350;
const ANSWER_MS = 800;

/** Questions run along a wire to the model, and answers come back. */
export function wirePage(show: Scene): GuidePage {
  const body = bodyOf(html`<div class="guide-wire">
      <div class="guide-node">Lorwen<small>客户端</small></div>
      <div class="guide-line"><span class="guide-pulse"></span></div>
      <div class="guide-node guide-model">AI<small>大模型</small></div>
    </div>
    <div class="guide-cards">
      <div class="card"><strong>像电话线</strong>连接Lorwen与 AI</div>
      <div class="card"><strong>像钥匙</strong>API Key 证明权限</div>
      <div class="card"><strong>像地址</strong>Base URL 找 AI</div>
    </div>`);
  const line = part(body, '.guide-line');
  const [client, model] = body.querySelectorAll<HTMLElement>('.guide-node');
  let wire: Scene | undefined;

  const send = (scene: Scene, isAnswer: boolean): void => {
    const packet = el('span', { class: `guide-packet ${isAnswer ? 'answer' : ''}` });
    line.append(packet);
    const duration = 1 + Math.random() * 0.6;
    const way = [0, line.clientWidth];
    const [from, to] = isAnswer ? way.reverse() : way;
    scene.play({
      target: packet,
      duration,
      ease: 'power1.inOut',
      from: { x: from!, scale: 0.4, opacity: 0 },
      to: { x: to!, scale: 1, opacity: 1 },
    });
    scene.after(duration * 1000, () => {
      packet.remove();
      const ring = el('span', { class: 'guide-ring' });
      (isAnswer ? client : model)!.append(ring);
      scene.play({ target: ring, from: { scale: 0.85, opacity: 1 }, to: { scale: 1.4, opacity: 0 }, duration: 0.5 });
      scene.after(500, () => ring.remove());
    });
  };

  const leave = (): void => {
    wire?.stop();
    wire = undefined;
    for (const left of body.querySelectorAll('.guide-packet, .guide-ring')) left.remove();
  };

  return {
    title: 'API 是Lorwen与 AI 的电话线',
    lead: '接上这根线，我才能听懂你说的话，也才能把想法说给你听。',
    body,
    leave,
    enter() {
      if (wire || Motion.reduce) return;
      const scene = show.part();
      wire = scene;
      scene.every(REQUEST_MS, () => send(scene, false));
      scene.every(ANSWER_MS, () => send(scene, true));
    },
  };
}
