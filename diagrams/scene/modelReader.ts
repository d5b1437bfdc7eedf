/*
 * Answers what a diagram asks about a model: titles, icons and faults of its items, and the names,
 * types, keys, marks and order of fields. createModelReader hands out two field readers, one that
 * lasts through edits and one for the present model. createFieldReader works out the target's
 * cells and the switches once and uses them for each question. Since a lasting reader may hold an
 * older model, it takes the present version of an entity from the question and puts it into the
 * model by getSurroundings or getModelFor.
 */
import { rememberLast } from '../../common/memoize.ts';
import { checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { sortCompositeKeys } from '../../modelling/keys/compositeKeys.ts';
import { isSamePath } from '../../modelling/itemPaths.ts';
import { isFoundByKey } from '../../modelling/keys/keyFieldNames.ts';
import { getFieldKey, isInPrimaryKey, isPrimaryKeySortable } from '../../modelling/keys/keyMarks.ts';
import { getDependencyContext } from '../../modelling/dependencyContext.ts';
import { getDefinitionByReference, isReference } from '../../modelling/navigation.ts';
import { resolveEntityReferenceDiff, withOwnDefinitionsOf } from '../../modelling/references/polyglot.ts';
import {
  isCrossTargetReference,
  isExternalReference,
  isReferenceToPolyglot,
} from '../../modelling/references/referenceKinds.ts';
import { findKeyFault } from '../../modelling/relationships/keyFault.ts';
import { measureItem } from '../../modelling/labels/measureItem.ts';
import { getNameOfShownField, getObjectName, type NameKind } from '../../modelling/labels/objectName.ts';
import { getFieldName } from '../../modelling/labels/fieldName.ts';
import { getTypeAbbreviation } from '../../modelling/labels/typeText.ts';
import { findTypedField } from '../../modelling/views/shownFields.ts';
import { isSwitchedOn, type DisplaySwitch } from '../layout/displayOptions.ts';
import type { DisplayOptions } from '../../model/layout.ts';
import type { ConfiguredCell } from '../layout/fieldRowStyles.ts';
import { getRowCells, getValueByItem } from './configuredCells.ts';
import { findEntityIcon } from './entityIcon.ts';
import type { FieldReader, Holder, RowQuestion } from './fieldRows.ts';
import { getIndexMarks, type IndexMark } from './indexMarks.ts';
import type { DiagramReader } from './scene.ts';
import { isSwitchedOff } from './sceneBoxes.ts';

/**
 * A field reader heeds these switches. They are also among the arguments of getLastingReader, so
 * that changing one leads to a new reader.
 */
const fieldSwitches = [
  'hideDataTypes',
  'hideDetails',
  'hideFields',
  'hideNonNullableAttributes',
  'isOnlyPrimaryKeys',
  'isOnlyRequired',
  'sortPrimaryKeysToTop',
] as const satisfies readonly DisplaySwitch[];

/** The chosen options for showing fields in boxes. */
export interface FieldDisplay {
  readonly displayName: NameKind;
  readonly enableAbbreviationMode?: boolean;
  readonly options?: DisplayOptions;
}

interface ReaderRequest {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly display: FieldDisplay;
}

/**
 * Creates the reader of a model for a diagram. After an edit, the readers of most boxes stay the same, so that only
 * changed ones are read again: a field depends on its own entity and on definitions, and only fields of views show
 * those of other entities.
 */
export const createModelReader = ({ target, model, display }: ReaderRequest): DiagramReader => {
  // The model as a whole is not among the arguments, so an edit of a collection keeps the reader.
  // The switches are passed as single booleans, because a new options object with the same choices
  // would otherwise count as a change.
  const ordinary = getLastingReader(
    target,
    model.definitions,
    model.externalDefinitions,
    model.vodaravoDefinitions,
    display.displayName,
    display.enableAbbreviationMode,
    ...fieldSwitches.map((option) => isSwitchedOn(display.options, option)),
  )({ target, model, display });
  const reading = createFieldReader({ target, model, display });

  return {
    getTitle: (item) => getObjectName(item, display.displayName),
    joinsKeys: model.appTarget === 'DYNAMODB',
    findFault: (relationship) => findKeyFault({ target, model }, relationship)?.reason,
    isSwitchedOff: (item) => isSwitchedOff(model, item as TreeItem),
    getIcon: (entity) => findEntityIcon({ target, model, entity }),
    // Fields of a view depend on other entities, which the lasting reader may know only in an
    // older version.
    getFieldReader: (item) => (measureItem(item as TreeItem).shows === 'entities' ? reading : ordinary),
  };
};

/** Creates a reader, and returns the same one until an argument changes. */
const getLastingReader = rememberLast((..._dependencies: readonly unknown[]) => {
  let reader: FieldReader | undefined;
  // Only the first request creates the reader. Later ones get it even if their model differs, so
  // whatever it reads from the model has to be among the dependencies or come with the question.
  return (request: ReaderRequest): FieldReader => (reader ??= createFieldReader(request));
});

export const createFieldReader = ({ target, model, display }: ReaderRequest): FieldReader => {
  const { displayName, enableAbbreviationMode = false } = display;
  const on = Object.fromEntries(
    fieldSwitches.map((option) => [option, isSwitchedOn(display.options, option)]),
  ) as Record<(typeof fieldSwitches)[number], boolean>;
  const cells = getRowCells(target);
  const [hasKeys, hasType] = (['keys', 'type'] as const).map((cell) => cells.standard.has(cell));
  const getConfigured = (
    configured: readonly ConfiguredCell[],
    { field, path, entity }: RowQuestion,
  ): readonly string[] => {
    // Returning here spares targets without such cells the search for a context and a definition
    // on each row.
    if (configured.length === 0) return noTexts;
    const context = getDependencyContext({ target, model: getSurroundings(model, entity), path });
    const question = { field, entity, definition: getDefinitionByReference(field, model, 'shown'), context };
    return configured.map((cell) => getValueByItem(cell, question));
  };
  const getIndexMarksAt = (question: RowQuestion): string => {
    const { entity, field } = question;
    // Marks are found by the field's id, which is the same wherever a definition is used. A mark
    // with a path belongs to that use alone. One without a path is matched by its key within the
    // entity: with uses from and to, it marks city below from, the first one.
    const isMeant = ({ path }: IndexMark): boolean =>
      path ? isSamePath(path, question.path) : isFoundByKey(getSurroundings(model, entity), question.path);
    const marks = getIndexMarks(getContent(entity), target).get(field.id) ?? [];
    return marks.flatMap((mark) => (isMeant(mark) ? mark.text : [])).join(' ');
  };
  const getMark = (cell: string | ConfiguredCell, question: RowQuestion): string | undefined => {
    // Cells that aren't strings are described by the target. Of the standard ones, only indexes
    // and refType have a text here; for others the result is undefined, which getMarks drops.
    if (typeof cell !== 'string') return getConfigured([cell], question)[0];
    if (cell === 'indexes') return getIndexMarksAt(question);
    return cell === 'refType' ? getReferenceSign(question.field, model) : undefined;
  };
  const namesDefinitions = checkStrictlyFeatureByPath(target, 'showReferenceDefinitionNameInsteadOfType') === true;
  // The entity's own definitions are taken from its present version, since the reader may be older.
  const getModelFor = (reference: TreeItem, entity: Holder): Model =>
    withOwnDefinitionsOf(model, reference, entity as Entity);
  const getDefinitionName = ({ field, entity }: RowQuestion): string => {
    // A collectionReference is left out, so that a field of a view keeps the type of what it
    // shows.
    const definition =
      namesDefinitions && isReference(field) && field.refType !== 'collectionReference'
        ? getDefinitionByReference(field, getModelFor(field, entity), 'shown')
        : undefined;
    return definition ? getObjectName(definition, displayName) : '';
  };
  // A derived entity stores its indexes as differences from its definition.
  const getContent = (entity: Holder): Holder =>
    (isReferenceToPolyglot(entity) && resolveEntityReferenceDiff({ model, reference: entity })) || entity;
  const getType = (question: RowQuestion): string => {
    if (on.hideDataTypes || !hasType) return '';
    const typed = findTypedField(model, question);
    // If the typed field is still the one in question, the surroundings of its entity are enough,
    // and they hold its present version. Otherwise the field was found elsewhere, and the whole
    // model is needed.
    const surroundings = typed === question ? getSurroundings(model, question.entity) : model;
    return (
      getDefinitionName(question) || getTypeAbbreviation({ target, enableAbbreviationMode, model: surroundings }, typed)
    );
  };
  const hidesSome = on.isOnlyRequired || on.hideNonNullableAttributes || on.isOnlyPrimaryKeys;
  const isKey = (field: Field): boolean => isInPrimaryKey(field, model);

  return {
    // The name of the shown field is only looked up if the field itself yields an empty one.
    getName: ({ field, serialNumber }) =>
      getFieldName({ field, place: serialNumber, displayName }) || getNameOfShownField(model, field, displayName),
    getType: (question) => joinCells(getConfigured(cells.beforeType, question), getType(question)),
    getKeys: (question) =>
      joinCells(getConfigured(cells.beforeKeys, question), hasKeys ? getFieldKey(target, question) : ''),
    getMarks: (question) => cells.behindType.flatMap((cell) => getMark(cell, question) || []).join(' '),
    getFields: (owner) => {
      // Boxes only show the name of their entity.
      if (on.hideFields || on.hideDetails) return [];
      const { properties = noFields } = owner;
      // A field has to pass each switch that is on. With isOnlyRequired and
      // hideNonNullableAttributes together nothing is left, since no field is both required and
      // not.
      const shown = hidesSome
        ? properties.filter(
            (field) =>
              (!on.isOnlyRequired || field.required) &&
              (!on.hideNonNullableAttributes || !field.required) &&
              (!on.isOnlyPrimaryKeys || isKey(field)),
          )
        : properties;
      if (!on.sortPrimaryKeysToTop) return shown;

      // Keys that are hidden by the filter above don't come back here, and the other fields keep
      // their order. For the properties key, note, to and a composite key of to and key, the
      // result is to, key, note.
      const keys = sortCompositeKeys({ target, fields: shown.filter(isKey), owner });
      return [...keys, ...shown.filter((field) => !isKey(field))];
    },
    getDefinition: (reference, entity) =>
      resolveEntityReferenceDiff({ model: getModelFor(reference, entity), reference }),
    isPrimaryKey: (field) => isPrimaryKeySortable(field, model).isPrimary,
  };
};

/** Nearly all targets have no cells of their own here. */
const joinCells = (configured: readonly string[], standard: string): string =>
  configured.length === 0 ? standard : [...configured, standard].filter(Boolean).join(' ');

const noTexts: readonly string[] = [];
const noFields: readonly Field[] = [];

/** Returns the mark for a definition outside of the model, or for one inside of it. */
const getReferenceSign = (field: Field, model: Model): string => {
  if (!isReference(field)) return '';
  return isExternalReference(field) || isCrossTargetReference(field, model) ? '↗' : '→';
};

/**
 * The stored model refers to its entity, but a WeakMap doesn't count that, so both can go once
 * nothing else holds the entity.
 */
const surroundings = new WeakMap<Holder, Model>();
/** These lists are removed, since the reader of an unchanged entity would otherwise keep old versions of them. */
const otherLists = ['relationships', 'views', 'graphConnections', 'diagramViews', 'decorativeSymbols'];

/** Returns the part of the model on which an entity's fields depend, with the present version of the entity. */
const getSurroundings = (model: Model, entity: Holder): Model => {
  // The entity is the sole collection here, so nothing that is looked up in this model can depend
  // on another collection.
  const known = surroundings.get(entity) ?? { ...omit(model, otherLists), collections: [entity as Entity] };
  surroundings.set(entity, known);

  return known;
};
