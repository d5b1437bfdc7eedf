/*
 * Draws a row of tab buttons and holds no state: the caller passes the id in front as `shown` and
 * learns of a click through `onShow`. Key presses bubble to the row, which hands the event and its
 * buttons, in document order, to `walk`.
 */
import { walk } from '../walk.tsx';

interface TabsProps<Id extends string | number> {
  readonly label?: string;
  readonly tabs: readonly { readonly id: Id; readonly text: string }[];
  /**
   * Its button alone gets tabIndex 0. While this is undefined, every button has -1.
   */
  readonly shown: Id | undefined;
  /** The element with their content, if it is there whichever is shown. */
  readonly panelId?: string;
  readonly onShow: (id: Id) => void;
}

export const Tabs = <Id extends string | number>({ label, tabs, shown, panelId, onShow }: TabsProps<Id>) => (
  <div
    className="tabs"
    role="tablist"
    aria-label={label}
    onKeyDown={(event) => walk(event, [...event.currentTarget.querySelectorAll<HTMLElement>('.tab')])}
  >
    {tabs.map(({ id, text }) => (
      <button
        key={id}
        type="button"
        className="tab"
        role="tab"
        aria-selected={id === shown}
        aria-controls={panelId}
        tabIndex={id === shown ? 0 : -1}
        onClick={() => onShow(id)}
      >
        <span className="name">{text}</span>
      </button>
    ))}
  </div>
);
