import { useLayoutEffect, useRef, useState, type KeyboardEvent, type PointerEvent } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState, useWording } from '../hooks.tsx';
import { savePaneWidth, paneLimits, paneNames, resizePane, togglePane, type SidePane } from './panes.ts';

/** The gap beside a pane: drag it, or use the arrows, to make the pane wider; a double click hides and shows it. */
export const Splitter = ({ pane }: { readonly pane: SidePane }) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const shown = useWindowState(({ panes }) => panes[pane]);
  const element = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  const start = useRef<{ readonly x: number; readonly width: number }>(undefined);
  const direction = pane === 'objectBrowser' ? 1 : -1;
  useLayoutEffect(() => {
    if (element.current) setWidth(Math.round(measurePane(element.current, pane)));
  }, [shown, pane]);

  const press = (event: PointerEvent<HTMLElement>) => {
    event.currentTarget.setPointerCapture(event.pointerId);
    start.current = { x: event.clientX, width: measurePane(event.currentTarget, pane) };
  };
  const drag = ({ clientX }: PointerEvent) => {
    const from = start.current;
    if (from && clientX !== from.x) dispatch(resizePane({ pane, width: from.width + direction * (clientX - from.x) }));
  };
  const release = ({ clientX }: PointerEvent) => {
    const wasDragged = start.current && start.current.x !== clientX;
    start.current = undefined;
    if (wasDragged) dispatch(savePaneWidth(pane));
  };
  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowLeft: -16, ArrowRight: 16 }[event.key];
    if (step) {
      dispatch(resizePane({ pane, width: measurePane(event.currentTarget, pane) + direction * step }));
      dispatch(savePaneWidth(pane));
    } else if (event.key === 'Enter') dispatch(togglePane(pane));
    else return;
    event.preventDefault();
  };

  return (
    <div
      ref={element}
      className={`splitter ${pane}`}
      role="separator"
      aria-orientation="vertical"
      aria-label={getTargetText(wording, paneNames[pane])}
      aria-valuemin={0}
      aria-valuemax={paneLimits.most}
      aria-valuenow={width}
      tabIndex={0}
      // The pane grows under the pointer, and the browser would begin to drag a row of it.
      onMouseDown={(event) => event.preventDefault()}
      onPointerDown={press}
      onPointerMove={drag}
      onPointerUp={release}
      onPointerCancel={release}
      onDoubleClick={() => dispatch(togglePane(pane))}
      onKeyDown={pressKey}
    />
  );
};

/** The width that it has on the screen: chosen by the person, or by the window. */
const measurePane = (splitter: HTMLElement, pane: SidePane): number =>
  splitter.closest('.window')?.querySelector(`.${pane}-place`)?.getBoundingClientRect().width ?? 0;
