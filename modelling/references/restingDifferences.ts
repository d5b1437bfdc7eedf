import type { ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import { listRows, omit } from '../../model/objects.ts';
import { relationshipLinkKeys } from '../../model/propertyRoles.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';

// What a reference says of a field that its definition lacks for now rests in a note of the reference, by the id of the
// field, and holds again when that is back, wherever it is then.

export const listRestingDifferences = ({ quorvelanMeta }: TreeItem): readonly ReferenceDiffEntry[] =>
  listRows(quorvelanMeta?.restingDifferences).filter((row): row is ReferenceDiffEntry => typeof row['id'] === 'string');

/**
 * What is said of a single field, without those below it. Only what was added there stays in it, among its siblings.
 * Relationships mark the field again when it is back. Undefined if nothing is left.
 */
export const asRestingDifference = ({
  properties = [],
  ...values
}: ReferenceDiffEntry): ReferenceDiffEntry | undefined => {
  const order = properties.map((each) => (isAddedInReference(each) ? each : { id: each.id }));
  const resting: ReferenceDiffEntry = {
    ...omit(values as ReferenceDiffEntry, ['error', ...relationshipLinkKeys]),
    ...(properties.some(isAddedInReference) && { properties: order }),
  };
  return Object.keys(resting).length > 1 ? resting : undefined;
};
