import type { DiagramName } from '../../../diagrams/diagramName.ts';
import { getOpenTabs } from '../../store/openTabs.ts';
import { findTreeInFront } from './treeInFront.ts';

/** The kind of diagram that a page shows. */
const kindsOfPages: Readonly<Record<string, DiagramName['kind']>> = {
  diagram: 'erd',
  definitionsdiagram: 'definitions',
  graphdiagram: 'graph',
};

/** Nothing while a page is in front that is no diagram. */
export const findDiagramInFront = (state: Parameters<typeof getOpenTabs>[0]): DiagramName | undefined => {
  const tree = findTreeInFront(state);
  if (tree) return { kind: 'tree', diagramId: tree.at(-1) };

  const { shown, modelPage } = getOpenTabs(state);
  const kind = kindsOfPages[shown?.page ?? modelPage];
  return kind && { kind, diagramId: shown?.id };
};

/** A tree has no boxes, and no place for a note. */
export const hasBoxesInFront = (state: Parameters<typeof getOpenTabs>[0]): boolean =>
  (findDiagramInFront(state)?.kind ?? 'tree') !== 'tree';
