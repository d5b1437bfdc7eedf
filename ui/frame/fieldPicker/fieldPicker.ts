import type { FieldFilter, PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getTypeName } from '../../../modelling/fieldTypes/typeMenu.ts';
import { getObjectName } from '../../../modelling/labels/objectName.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../../../modelling/navigation.ts';
import { getUnfoldingDepth } from '../../../modelling/references/unfoldingDepth.ts';
import { getDefinitionCollectionsData } from '../../../modelling/references/usage.ts';
import { defineDialog } from '../dialogs/dialogs.ts';
import type { OptionsState } from '../../store/options.ts';

type DisabledItems = readonly { readonly type: string; readonly parameters?: readonly string[] }[];

export interface FieldPickerRequest {
  readonly title: string;
  /** Whose fields are offered. */
  readonly entityIds: readonly Id[];
  /** Are part of the key already. */
  readonly chosenIds: readonly Id[];
  readonly isMultiple: boolean;
  readonly disabledItems?: DisabledItems | undefined;
}

/** Some keys tell which types they are made of, others which fields they can't have. */
export const getDisabledItems = ({
  filter,
  disabledItemStrategy,
}: Pick<PropertyDescriptor, 'filter' | 'disabledItemStrategy'>): DisabledItems | undefined => {
  const types = filter && 'list' in filter ? (filter as FieldFilter).list : undefined;
  return disabledItemStrategy ?? (types && [{ type: 'allowTypes', parameters: types }]);
};

/** Asks for fields of entities; for the paths to them, in the order in which they stand there. */
export const fieldPicker = defineDialog<FieldPickerRequest, readonly IdPath[]>('fieldPicker');

export interface FieldRow {
  readonly path: IdPath;
  readonly name: string;
  /** With the names of the fields around it. */
  readonly fullName: string;
  readonly type: string;
  readonly depth: number;
  readonly isDisabled: boolean;
}

interface Listing {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly displayName: OptionsState['namingConvention']['displayName'];
  readonly request: Pick<FieldPickerRequest, 'entityIds' | 'disabledItems'>;
}

/** All fields that can be chosen, from top to bottom, also those that references bring. */
export const listFields = (listing: Listing): readonly FieldRow[] => {
  const { target, model, displayName, request } = listing;
  // Some targets draw their definitions as entities, and join those.
  const { rootPath } = getDefinitionCollectionsData(target, model);
  const owners = request.entityIds.flatMap((id) => {
    const path = getItemByPath(model, [id]) ? [id] : [...rootPath, id];
    const owner = getItemByPath(model, path);
    return owner ? [{ owner, path }] : [];
  });
  if (owners.length === 1) return owners.flatMap(({ owner, path }) => listBelow(listing, owner, { path, names: [] }));

  return owners.flatMap(({ owner, path }) => {
    const name = getObjectName(owner, displayName);
    const heading: FieldRow = { path, name, fullName: name, type: '', depth: 0, isDisabled: true };
    return [heading, ...listBelow(listing, owner, { path, names: [name] })];
  });
};

interface Place {
  readonly path: IdPath;
  readonly names: readonly string[];
  /** How many more references may be followed. The first one tells. */
  readonly reach?: number;
}

const listBelow = (listing: Listing, item: TreeItem, { path, names, reach }: Place): readonly FieldRow[] =>
  (item.properties ?? []).flatMap((field: Field): readonly FieldRow[] => {
    const { target, model, displayName, request } = listing;
    const below: Place = { path: [...path, field.id], names: [...names, getObjectName(field, displayName)], reach };
    const row: FieldRow = {
      path: below.path,
      name: below.names.at(-1) ?? '',
      fullName: below.names.join('.'),
      type: getTypeName(target, typeOf(field)),
      depth: names.length,
      isDisabled: isDisabled(field, below.path, request.disabledItems),
    };
    const definition = isReference(field) ? getDefinitionByReference(field, model) : undefined;
    // A definition may contain itself.
    if (definition && (reach === 0 || path.includes(definition.id))) return [row];
    return [
      row,
      ...listBelow(
        listing,
        definition ?? field,
        definition
          ? {
              ...below,
              path: [...below.path, definition.id],
              reach: (reach ?? getUnfoldingDepth(model, definition)) - 1,
            }
          : below,
      ),
    ];
  });

const isDisabled = (field: Field, path: IdPath, rules: DisabledItems = []): boolean =>
  rules.some(({ type, parameters = [] }) => {
    if (type === 'allowTypes') return !parameters.includes(typeOf(field)) && !parameters.includes(field.type ?? '');
    if (type === 'nested') return path.length > 2;
    return type === 'primaryKey' && Boolean(field.primaryKey);
  });
