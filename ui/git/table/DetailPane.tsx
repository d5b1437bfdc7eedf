/*
 * Draws a titled pane with tabs, a close button and an edge to drag. The caller decides which tab
 * is open and when the pane goes away; only the dragged height is kept here.
 */
import { useEffect, useState, type ReactNode } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { Tabs } from '../../frame/panes/Tabs.tsx';
import { ResizeGrip } from '../../look/ResizeGrip.tsx';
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

/** Tells more of a row below its table: half as high as both, until the person drags its edge. */
export const DetailPane = <Id extends string>(props: DetailPaneProps<Id>) => {
  const { title, tabs, tab, onTabChange, onClose } = props;
  const [height, setHeight] = useState<number>();
  // An id that no tab has falls back to the first tab. With no tabs at all this is undefined, and
  // the pane stays empty.
  const shown = tabs.find(({ id }) => id === tab) ?? tabs[0];
  // When the window changes its size, the dragged height is dropped and the style sheet decides
  // again. The cleanup has to name the same function, or the listener would outlive the pane.
  useEffect(() => {
    const reset = () => setHeight(undefined);
    addEventListener('resize', reset);
    return () => removeEventListener('resize', reset);
  }, []);

  return (
    <section className="git-details" aria-label={title} style={{ height }}>
      <ResizeGrip label={title} size={height} isBeside={false} onResize={setHeight} />
      <div className="band">
        <h2 className="name" title={title}>
          {title}
        </h2>
        {tabs.length > 1 && <Tabs tabs={tabs} shown={shown?.id} onShow={onTabChange} />}
        <ToolButton icon="x" className="toolbar-item push" text={getText('MODAL_WINDOW___CLOSE')} onPress={onClose} />
      </div>
      <div className="scroll" role={tabs.length > 1 ? 'tabpanel' : undefined} aria-label={shown?.text}>
        {shown?.content}
      </div>
    </section>
  );
};
