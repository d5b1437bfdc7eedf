import { getAssociatedId, type Id } from '../../model/ids.ts';
import type { BoxOptionEntry, DiagramViewLayout } from '../../model/layout.ts';

interface SubclassStyles {
  readonly options: readonly BoxOptionEntry[] | undefined;
  /** Undefined on the model's own diagram. */
  readonly view: DiagramViewLayout | undefined;
  /** The ids of lines between entities and their subclasses, whose style isn't stored in a relationship. */
  readonly subclassIds: ReadonlySet<Id>;
  /** The style of lines that have none on the diagram view. */
  readonly defaultStyle: Readonly<Record<string, unknown>>;
}

/**
 * Returns the options of boxes and lines on one diagram. In a diagram view, lines to subclasses have separate styles.
 */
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
