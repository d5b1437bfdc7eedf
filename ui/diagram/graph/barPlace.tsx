/*
 * Makes the element that holds a bar and keeps it beside its node or line.
 */
import { getCentre } from '../../../diagrams/geometry/rectangles.ts';
import { toScreen, type View } from '../../../diagrams/view.ts';
import type { Rectangle } from '../../../model/layout.ts';

/** In pixels, at any zoom. */
export const barHeight = 44;

export const createBarPlace = (near: HTMLElement, signal: AbortSignal): HTMLElement => {
  const place = near.appendChild(document.createElement('div'));
  place.className = 'graph-bar-place';
  // Whoever ends the signal thereby removes the element.
  signal.addEventListener('abort', () => place.remove());
  return place;
};

/** Above what it belongs to, or below where the pane ends there. */
export const moveBar = (place: HTMLElement, area: Rectangle | undefined, view: View): void => {
  place.hidden = !area;
  if (!area) return;
  // At zoom 1, an area 30 pixels below the top leaves less than 44, so the bar goes below.
  const isBelow = toScreen(view, area).y < barHeight;
  const y = isBelow ? area.y + area.height : area.y;
  place.classList.toggle('below', isBelow);
  // Undoes the zoom: at 2 the scale is 0.5.
  place.style.transform = `translate(${getCentre(area).x}px, ${y}px) scale(${1 / view.zoom})`;
};
