import { useState, type KeyboardEvent, type PointerEvent } from 'react';

interface ResizeGripProps {
  /** The name of what is resized. */
  readonly label: string;
  /** In pixels; nothing until the person has dragged. */
  readonly size: number | undefined;
  /** Whether what is resized stands beside the grip, and not below it. */
  readonly isBeside: boolean;
  readonly onResize: (size: number) => void;
}

const least = 80;

/** The upper edge of what it stands in, or the left one: drag it, or use the arrows. */
export const ResizeGrip = ({ label, size, isBeside, onResize }: ResizeGripProps) => {
  const [isDragged, setDragged] = useState(false);
  const measure = ({ parentElement }: HTMLElement) => {
    const { width = 0, height = 0 } = parentElement?.getBoundingClientRect() ?? {};
    return isBeside ? width : height;
  };
  const drag = ({ currentTarget, clientX, clientY }: PointerEvent<HTMLElement>) => {
    const { right = 0, bottom = 0 } = currentTarget.parentElement?.getBoundingClientRect() ?? {};
    if (isDragged) onResize(Math.max(least, isBeside ? right - clientX : bottom - clientY));
  };
  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowUp: 16, ArrowLeft: 16, ArrowDown: -16, ArrowRight: -16 }[event.key];
    if (!step) return;
    event.preventDefault();
    onResize(Math.max(least, measure(event.currentTarget) + step));
  };
  return (
    <div
      className="resize-grip"
      role="separator"
      aria-label={label}
      aria-orientation={isBeside ? 'vertical' : 'horizontal'}
      aria-valuemin={least}
      aria-valuenow={size ?? least}
      tabIndex={0}
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId);
        setDragged(true);
      }}
      onPointerMove={drag}
      onLostPointerCapture={() => setDragged(false)}
      onKeyDown={pressKey}
    />
  );
};
