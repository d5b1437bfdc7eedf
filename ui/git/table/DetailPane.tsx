import { useEffect, useRef, useState, type KeyboardEvent, type PointerEvent, type ReactNode } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { walk } from '../../frame/walk.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';

export interface DetailTab<Id extends string> {
  readonly id: Id;
  readonly text: string;
  readonly content: ReactNode;
}

interface DetailPaneProps<Id extends string> {
  /** What the details are of. */
  readonly title: string;
  readonly tabs: readonly DetailTab<Id>[];
  readonly tab: Id;
  readonly onTabChange: (tab: Id) => void;
  readonly onClose: () => void;
}

const leastHeight = 70;
const keyboardStep = 24;

/** Tells more of a row below its table: half as high as both, until the person drags its edge. */
export const DetailPane = <Id extends string>(props: DetailPaneProps<Id>) => {
  const { title, tabs, tab, onTabChange, onClose } = props;
  const element = useRef<HTMLElement>(null);
  const start = useRef<{ readonly y: number; readonly height: number }>(undefined);
  const [height, setHeight] = useState<number>();
  const shown = tabs.find(({ id }) => id === tab) ?? tabs[0];
  useEffect(() => {
    const reset = () => setHeight(undefined);
    addEventListener('resize', reset);
    return () => removeEventListener('resize', reset);
  }, []);

  const measure = () => element.current?.getBoundingClientRect().height ?? leastHeight;
  const resize = (wanted: number) => {
    const most = element.current?.parentElement?.clientHeight ?? wanted;
    setHeight(Math.max(leastHeight, Math.min(wanted, most)));
  };
  const press = (event: PointerEvent<HTMLElement>) => {
    event.currentTarget.setPointerCapture(event.pointerId);
    start.current = { y: event.clientY, height: measure() };
  };
  const release = () => {
    start.current = undefined;
  };
  const pressKey = (event: KeyboardEvent) => {
    const step = { ArrowUp: keyboardStep, ArrowDown: -keyboardStep }[event.key];
    if (!step) return;
    event.preventDefault();
    resize(measure() + step);
  };

  return (
    <section ref={element} className="git-details" aria-label={title} style={{ height }}>
      <div
        className="git-details-grip"
        role="separator"
        aria-orientation="horizontal"
        aria-label={title}
        aria-valuenow={Math.round(height ?? 0)}
        tabIndex={0}
        onPointerDown={press}
        onPointerMove={({ clientY }) => start.current && resize(start.current.height + start.current.y - clientY)}
        onPointerUp={release}
        onPointerCancel={release}
        onKeyDown={pressKey}
      />
      <div className="band">
        <h2 className="name" title={title}>
          {title}
        </h2>
        {tabs.length > 1 && (
          <div
            className="tabs"
            role="tablist"
            onKeyDown={(event) => walk(event, [...event.currentTarget.querySelectorAll<HTMLElement>('.tab')])}
          >
            {tabs.map(({ id, text }) => (
              <button
                key={id}
                type="button"
                className="tab"
                role="tab"
                aria-selected={id === shown?.id}
                tabIndex={id === shown?.id ? 0 : -1}
                onClick={() => onTabChange(id)}
              >
                {text}
              </button>
            ))}
          </div>
        )}
        <ToolButton
          icon="x"
          className="toolbar-item push"
          text={getText(undefined, 'MODAL_WINDOW___CLOSE')}
          onPress={onClose}
        />
      </div>
      <div className="scroll" role={tabs.length > 1 ? 'tabpanel' : undefined} aria-label={shown?.text}>
        {shown?.content}
      </div>
    </section>
  );
};
