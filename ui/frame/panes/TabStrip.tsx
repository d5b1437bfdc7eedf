/*
 * Draws a row of tabs, of which the caller decides which is shown: clicks and arrow keys only
 * report a name. The strip measures itself when it is resized, scrolled or given other names, and
 * from that decides whether the two scroll buttons appear and which of them is enabled. Whenever
 * another tab is shown, it is scrolled into view.
 */
import { useEffect, useRef, useState, type KeyboardEvent, type ReactNode } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { ToolButton } from '../../look/ToolButton.tsx';
import { useWording } from '../hooks.tsx';

interface TabStripProps {
  readonly names: readonly string[];
  readonly shown: string;
  readonly marked: readonly string[];
  readonly mark: ReactNode;
  readonly onShow: (name: string) => void;
}

/** Tabs by their names. Where they don't fit, two buttons lead to the rest. */
export const TabStrip = ({ names, shown, marked, mark, onShow }: TabStripProps) => {
  const wording = useWording();
  const strip = useRef<HTMLDivElement>(null);
  const scroller = useRef<HTMLSpanElement>(null);
  // Whether tabs are out of sight at either end. The buttons exist only while one of the two is
  // true.
  const [hidden, setHidden] = useState({ before: false, after: false });

  useEffect(() => {
    const element = strip.current;
    if (!element) return undefined;
    const updateHidden = () => {
      const { scrollLeft, scrollWidth, clientWidth } = element;
      // The buttons themselves take room, and so does the gap before them: tabs that fit without them need none.
      const end = (scroller.current ?? element).getBoundingClientRect().right;
      // With the buttons shown, their room counts as free: a strip of 300 with 60 of buttons after
      // it has room for tabs of 340, so the buttons go. The 1 allows for rounded sizes, here and
      // below.
      const isTooLong = scrollWidth - 1 > end - element.getBoundingClientRect().left;
      const next = {
        before: isTooLong && scrollLeft > 1,
        after: isTooLong && scrollLeft + clientWidth < scrollWidth - 1,
      };
      // Keeping the last object when nothing has changed spares a render at each scroll event.
      setHidden((last) => (last.before === next.before && last.after === next.after ? last : next));
    };
    const observer = new ResizeObserver(updateHidden);
    observer.observe(element);
    element.addEventListener('scroll', updateHidden);
    updateHidden();
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', updateHidden);
    };
  }, [names]);
  useEffect(() => {
    strip.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [shown]);

  const pressKey = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    // Wraps around: of five tabs, ArrowLeft on the first gives (0 - 1 + 5) % 5 = 4, the last.
    // Other keys have no step and are left alone.
    const next = step && names[(names.indexOf(shown) + step + names.length) % names.length];
    if (!next) return;
    event.preventDefault();
    onShow(next);
    // The new tab is marked as selected only once the caller has rendered it, so the focus waits
    // for the next frame.
    requestAnimationFrame(() => strip.current?.querySelector<HTMLElement>('[aria-selected="true"]')?.focus());
  };
  // Less than the full width, so that some of the tabs seen before stay in sight.
  const scroll = (direction: number) =>
    strip.current?.scrollBy({ left: direction * 0.7 * strip.current.clientWidth, behavior: 'smooth' });

  return (
    <>
      <div
        ref={strip}
        className="tabs scrolling-tabs"
        role="tablist"
        data-hides-after={hidden.after || undefined}
        onKeyDown={pressKey}
      >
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
            {marked.includes(name) && mark}
          </button>
        ))}
      </div>
      {(hidden.before || hidden.after) && (
        <span ref={scroller} className="tab-scroller">
          <ToolButton
            icon="chevronLeft"
            isStep
            text={getTargetText(wording, 'PROPERTIES_PANE___OPEN_PREVIOUS_TAB')}
            isDisabled={!hidden.before}
            onPress={() => scroll(-1)}
          />
          <ToolButton
            icon="chevronRight"
            isStep
            text={getTargetText(wording, 'PROPERTIES_PANE___OPEN_NEXT_TAB')}
            isDisabled={!hidden.after}
            onPress={() => scroll(1)}
          />
        </span>
      )}
    </>
  );
};
