import type { ReferenceDiff, TreeItem } from '../../model/field.ts';
import { relationshipLinkKeys } from '../../model/propertyRoles.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import type { Side } from './decide.ts';
import type { ShownRow } from './shownRows.ts';

/** How an object differs from the polyglot definition that it derives from. An update keeps these differences. */
export const findDeviation = ({ row, parent }: ShownRow, side: Side): ReferenceDiff | TreeItem | undefined => {
  const reference = row.stored?.[side];
  if (reference) return reference.referenceDiff;
  const above = parent && findDeviation(parent, side);
  if (row.category === 'heading') return above;

  const inside = [...(above?.properties ?? []), ...(above?.definitions?.properties ?? [])];
  return inside.find(({ id }) => id === row.item.id);
};

/** The deviation as a mark. */
export const getDeviationMark = (
  shown: ShownRow,
  side: Side,
): 'referenceDiffAdded' | 'referenceDiffModified' | undefined => {
  const deviation = findDeviation(shown, side);
  if (!deviation || shown.row.category === 'heading') return undefined;
  if (isAddedInReference(deviation)) return 'referenceDiffAdded';
  return Object.keys(deviation).some((key) => !structure.has(key)) ? 'referenceDiffModified' : undefined;
};

/** Keywords that no person has changed. */
const structure: ReadonlySet<string> = new Set([
  'id',
  'properties',
  'definitions',
  'referenceDiffDeleted',
  'quorvelanMeta',
  'error',
  ...relationshipLinkKeys,
]);
