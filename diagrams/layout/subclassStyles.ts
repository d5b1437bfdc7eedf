import { getAssociatedId, type Id } from '../../model/ids.ts';
import type { BoxOptionEntry, DiagramViewLayout } from '../../model/layout.ts';

interface SubclassStyles {
  readonly options: readonly BoxOptionEntry[] | undefined;
  /** Undefined on the model's own diagram. */
  readonly view: DiagramViewLayout | undefined;
  /** The lines between entities and their subclasses: no relationship stores their style. */
  readonly subclassIds: ReadonlySet<Id>;
  /** Where a diagram view says nothing about a line. */
  readonly defaultStyle: Readonly<Record<string, unknown>>;
}

/** The options of boxes and lines on one diagram. In a diagram view, lines of subclasses have the view's own styles. */
export const getDbLevelOptions = ({
  options = [],
  view,
  subclassIds,
  defaultStyle,
}: SubclassStyles): readonly BoxOptionEntry[] => {
  if (!view || subclassIds.size === 0) return options;

  const { id: diagramId, relationships: styles = [] } = view;
  return [
    ...options.filter(({ id }) => !subclassIds.has(id)),
    ...styles
      .filter(({ id }) => subclassIds.has(id))
      .map(({ id, thickness, color }) => ({
        id,
        quorvelanStyles: {
          id: getAssociatedId(diagramId, id),
          thickness: thickness ?? defaultStyle['thickness'],
          color: color ?? defaultStyle['color'],
        },
      })),
  ];
};
