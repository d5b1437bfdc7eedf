/*
 * Draws a strip of tabs whose shown one belongs to the parent: a click or an arrow key calls
 * onShow, and the new name has to come back as shown. Only that tab can be reached with the Tab
 * key, so the arrows lead to the others.
 */
import type { KeyboardEvent } from 'react';
import { MarkSign } from './MarkSign.tsx';

interface PropertyTabsProps {
  readonly names: readonly string[];
  readonly shown: string;
  /** Those with a difference. */
  readonly marked: readonly string[];
  readonly onShow: (name: string) => void;
}

export const PropertyTabs = ({ names, shown, marked, onShow }: PropertyTabsProps) => {
  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    // Adding the length keeps the remainder from turning negative. With three names and the first
    // one shown, ArrowLeft gives (0 - 1 + 3) % 3 = 2, the last.
    const next = step && names[(names.indexOf(shown) + step + names.length) % names.length];
    // Other keys have no step and leave here before preventDefault, so they keep their usual
    // effect.
    if (next === undefined || next === 0) return;
    event.preventDefault();
    onShow(next);
    // currentTarget is emptied once the event has been handled, so it is kept for the next frame.
    // By then the parent should have rendered, and the tab now selected gets the focus.
    const strip = event.currentTarget;
    requestAnimationFrame(() => strip.querySelector<HTMLElement>('[aria-selected="true"]')?.focus());
  };
  return (
    <div className="tabs" role="tablist" onKeyDown={pressKey}>
      {names.map((name) => (
        <button
          type="button"
          key={name}
          className="tab"
          role="tab"
          aria-selected={name === shown}
          tabIndex={name === shown ? 0 : -1}
          onClick={() => onShow(name)}
        >
          {name}
          {marked.includes(name) && <MarkSign mark="modified" />}
        </button>
      ))}
    </div>
  );
};
