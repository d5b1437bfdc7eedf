import { checkFeature } from '../../../config/features/features.ts';
import type { Field } from '../../../model/field.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { omit, textOf } from '../../../model/objects.ts';
import { getReference } from '../../../modelling/items/newFields.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { createRefText } from '../../../modelling/references/definitions.ts';
import { type Conversion, findShownField } from './conversion.ts';
import { createColumn } from './entities.ts';
import { isEntity, type SelectedColumn } from './selectColumns.ts';

/** The field of a view for a column of its query: a reference where the column is that of a table. */
export const showColumn = (conversion: Conversion, column: SelectedColumn): Field => {
  const { name, source } = column;
  if (!source) return createColumn(conversion, column);
  const { owner, field } = source;
  const isShown = field.refType === 'collectionReference';
  // If the target's views can't use other views, the view shows the other one's source instead.
  if (!isEntity(owner) && !(isShown && checkFeature(conversion.target, 'views.includeViews'))) {
    return { ...omit(field, ['description', 'refDescription']), id: getNewGuid(), name, code: name };
  }

  const ownerName = owner.code || textOf(owner.collectionName) || (owner.name ?? '');
  const reference = getReference({
    $ref: createRefText('collectionReference', [ownerName, field.code || (field.name ?? '')]),
    refType: 'collectionReference',
    refIdPath: [
      owner.id,
      ...(isReference(owner) && owner.ref ? [owner.ref] : []),
      field.id,
      ...(isShown && field.ref ? [field.ref] : []),
    ],
    name,
    data: { code: name },
  });
  const shown = findShownField(conversion, field);
  if (shown) conversion.shownFields.set(reference.id, shown);
  return reference;
};
