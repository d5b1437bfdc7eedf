import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getReference } from '../items/newFields.ts';
import { createRefText } from '../references/definitions.ts';
import { getReferenceNames } from '../references/referenceNames.ts';

/** A field of a view that shows a field of an entity. */
export const showField = (
  model: Model,
  { code, isActivated = true }: Field,
  { refIdPath, name }: { readonly refIdPath: IdPath; readonly name: string },
): Field =>
  getReference({
    $ref: createRefText('collectionReference', getReferenceNames(model, refIdPath)),
    refType: 'collectionReference',
    refIdPath,
    name,
    data: { ...(code && { code }), isActivated },
  });
