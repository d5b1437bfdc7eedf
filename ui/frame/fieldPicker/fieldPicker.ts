import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import type { FieldNode } from '../../../modelling/picking/fieldNodes.ts';
import { defineDialog } from '../dialogs/dialogs.ts';

export type DisabledItems = readonly { readonly type: string; readonly parameters?: readonly string[] }[];

export interface FieldPickerRequest {
  readonly title: string;
  /** The model of another file. The open one when left out. */
  readonly model?: Model;
  /** The target of that model. */
  readonly target?: TargetConfigs;
  /** What is offered, where it isn't the fields of entities. */
  readonly roots?: readonly FieldNode[];
  /** Whether a row can be picked, even that of a whole entity. Undefined for a row that only holds or shows others. */
  readonly canPick?: (node: FieldNode) => boolean | undefined;
  /** Whose fields are offered. Those of all entities and definitions when left out. */
  readonly entityIds?: readonly Id[];
  /** Fields that are part of the key already. */
  readonly chosenIds: readonly Id[];
  /** The whole paths to them, or their ids alone. An entity that uses a definition twice has the same fields in both. */
  readonly chosenPaths?: readonly IdPath[];
  readonly isMultiple: boolean;
  /** The fields come in the order in which they are chosen, not in that in which they stand in the entity. */
  readonly isOrdered?: boolean;
  readonly disabledItems?: DisabledItems | undefined;
}

/**
 * Some keys tell which types they are made of, others which fields they can't have. A choice or one of its alternatives
 * is none: no document has a name for it.
 */
export const getDisabledItems = ({
  filter,
  disabledItemStrategy,
}: Pick<PropertyDescriptor, 'filter' | 'disabledItemStrategy'>): DisabledItems => {
  const types = filter && 'list' in filter ? filter.list : undefined;
  return [{ type: 'unnamed' }, ...(disabledItemStrategy ?? (types ? [{ type: 'allowTypes', parameters: types }] : []))];
};

/** Asks for fields of entities; for the paths to them. */
export const fieldPicker = defineDialog<FieldPickerRequest, readonly IdPath[]>('fieldPicker');
