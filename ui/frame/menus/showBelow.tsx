import { toRectangle } from './Menu.tsx';
import { placeMenu } from './placeMenu.ts';

/** Shows a popover below what was pressed, or above it where there is no room. */
export const showBelow = (popup: HTMLElement, anchor: Element): void => {
  popup.showPopover();
  const { width, height } = popup.getBoundingClientRect();
  const { x, y } = placeMenu({
    anchor: toRectangle(anchor.getBoundingClientRect()),
    side: 'below',
    size: { width, height },
    window: { width: innerWidth, height: innerHeight },
  });
  Object.assign(popup.style, { left: `${x}px`, top: `${y}px` });
};
