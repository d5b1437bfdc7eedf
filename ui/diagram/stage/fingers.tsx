/*
 * Turns touches on the pane into zooming and moving of its view. The last place of each finger is
 * kept by pointer id, and when one of two fingers moves, the places before and after give the next
 * view. It listens in the capture phase, so that it can withhold events from what else listens in
 * the pane.
 */
import { getPointsDistance } from '../../../diagrams/geometry/line.ts';
import { zoomAt, type View } from '../../../diagrams/view.ts';
import type { Point } from '../../../model/layout.ts';
import type { StageTools } from './kind.tsx';

/**
 * Two fingers zoom and move the view, whatever lies under them. What the first one had begun is cancelled, and none of
 * them means anything else until all are lifted.
 */
export const listenToFingers = <Item,>(stage: StageTools<Item>, cancelPress: () => void): void => {
  const { host, near, signal } = stage;
  const fingers = new Map<number, Point>();
  let isZooming = false;

  const follow = (event: PointerEvent): void => {
    const isDown = event.type === 'pointerdown';
    if (event.pointerType !== 'touch' || (isDown ? near.contains(event.target as Node) : !fingers.has(event.pointerId)))
      return;
    // Taken before the map changes. Setting a known id keeps its position there, so both lists
    // have the fingers in the same order.
    const before = [...fingers.values()];
    const { left, top } = host.getBoundingClientRect();
    if (isDown || event.type === 'pointermove')
      fingers.set(event.pointerId, { x: event.clientX - left, y: event.clientY - top });
    else fingers.delete(event.pointerId);

    if (fingers.size === 2 && !isZooming) {
      isZooming = true;
      cancelPress();
    }
    if (!isZooming) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (isDown) host.setPointerCapture(event.pointerId);
    if (event.type === 'pointermove' && fingers.size === 2)
      stage.setView(followFingers(stage.getView(), before, [...fingers.values()]));
    // With one finger left this stays true: its moves are swallowed, and the view rests.
    isZooming = fingers.size > 0;
  };

  for (const type of ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const)
    host.addEventListener(type, follow, { signal, capture: true });
};

/** What lay between the fingers stays between them. */
const followFingers = (view: View, before: readonly Point[], now: readonly Point[]): View => {
  const [from, to] = [before, now].map(([one = origin, other = origin]) => ({
    middle: { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 },
    distance: Math.max(1, getPointsDistance(one, other)),
  })) as [Span, Span];
  // Distances are at least 1, so nothing is divided by zero. Fingers that go from 100 to 200
  // pixels apart ask for twice the zoom.
  const zoomed = zoomAt(view, from.middle, (view.zoom * to.distance) / from.distance);
  // A middle that went 10 pixels to the right lowers x by 10, which takes the picture along.
  return { ...zoomed, x: zoomed.x + from.middle.x - to.middle.x, y: zoomed.y + from.middle.y - to.middle.y };
};

interface Span {
  readonly middle: Point;
  readonly distance: number;
}

const origin: Point = { x: 0, y: 0 };
