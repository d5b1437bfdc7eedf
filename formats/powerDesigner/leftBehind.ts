/*
 * Finds out what a file contains that won't appear in the model, and words it as warnings. Two
 * features are checked by themselves and have their own texts. Everything else is found by walking
 * the object tree, which sorts types into three groups: those that are read and walked further,
 * those that are passed over silently, and the rest, which are collected by kind.
 */
import { findText, type TextKey, type Wording } from '../../config/texts/getText.ts';
import { describeLosses } from '../reading/describeLosses.ts';
import type { ReadWarning } from '../reading/reader.ts';
import type { PdObject } from './parseFile.ts';
import { listAll, listNamed, listOf, nameOf, type PdReading } from './pdReading.ts';
import { listEntities } from './readTables.ts';

/** Parts of a file that the application can't read yet. */
export const listUnsupportedFeatures = (reading: PdReading): readonly ReadWarning[] => {
  const { target, scopes } = reading;
  // Packages directly in the first scope cause no warning, only those inside a later scope.
  const hasInnerPackages = scopes.slice(1).some((scope) => listOf(scope, 'Packages', 'Package').length > 0);
  const hasAssociations = listAll(reading, 'Associations', 'Association').length > 0;

  return [
    ...(hasInnerPackages
      ? [describeFeature(target, 'POWER_DESIGNER___PACKAGES', 'POWER_DESIGNER___PACKAGES_LEFT_OUT')]
      : []),
    ...(hasAssociations
      ? [describeFeature(target, 'POWER_DESIGNER___ASSOCIATIONS', 'POWER_DESIGNER___ASSOCIATIONS_LEFT_OUT')]
      : []),
  ];
};

export const describeFeature = (target: Wording, name: TextKey, description: TextKey): ReadWarning => {
  const [feature = '', message] = [name, description].map((key) => findText(target, key));
  return { feature, message: `${feature}: ${message}` };
};

/** A warning for each other kind of object that has no place in a model, with the names of all such objects. */
export const listLeftBehind = (reading: PdReading): readonly ReadWarning[] => {
  const { scopes } = reading;
  const attributes = listEntities(reading).flatMap((entity) => listOf(entity, 'Attributes', 'EntityAttribute'));
  // Data items that an attribute uses are represented by it. The set holds the objects themselves,
  // so the walk below can recognize the unused ones by identity.
  const usedItems = new Set(attributes.flatMap((attribute) => listNamed(reading, attribute, 'DataItem')));
  const names = new Map<string, string[]>();
  const addName = (kind: string, name: string): void => {
    names.set(kind, [...(names.get(kind) ?? []), name]);
  };
  const visit = (object: PdObject): void => {
    const { id, type, texts, lists } = object;
    // Returning here also skips everything below the object, so the content of a silent type isn't
    // reported either.
    if (!id || silentTypes.has(type)) return;

    const isDrawn = /(?:Symbol|Diagram)$/.test(type);
    if (isDrawn && texts.get('Text')) addName('note on a diagram', texts.get('Text') ?? '');
    if (type === 'DataItem' && !usedItems.has(object)) addName('data item', nameOf(object));
    // Only drawn objects and types that are read are walked further. Any other object is reported
    // once, without its content, under its type in words: "BusinessRule" becomes "business rule".
    if (isDrawn || readTypes.has(type)) [...lists.values()].flat().forEach(visit);
    else addName(type.replaceAll(/(?<=[a-z])(?=[A-Z])/g, ' ').toLowerCase(), nameOf(object));
  };
  // One start is enough, because packages are walked through the lists of their parent. Starting
  // from each scope would count their objects repeatedly.
  scopes.slice(0, 1).forEach(visit);

  return [...names].map(([kind, all]) => {
    // The count includes repeated and unnamed objects, while the names are distinct and not empty:
    // "A", "A" and "" give a count of 3 and one name.
    const loss = { skipped: kind, count: all.length, names: [...new Set(all)].filter(Boolean) };
    return { ...loss, message: describeLosses([loss], Infinity).join(' ') };
  });
};

/**
 * A type listed here gets no warning, and its lists are searched. A type that is missing here and
 * among the silent ones is reported as left behind.
 */
const readTypes: ReadonlySet<string> = new Set([
  'Model',
  'Package',
  'Entity',
  'EntityAttribute',
  'Identifier',
  'DataItem',
  'Domain',
  'PhysicalDomain',
  'Relationship',
  'RelationshipJoin',
  'Inheritance',
  'InheritanceLink',
  'Area',
  'Table',
  'Column',
  'Key',
  'Index',
  'IndexColumn',
  'Reference',
  'ReferenceJoin',
  'View',
  'ViewColumn',
  'User',
  'AbstractDataType',
  'AbstractDataTypeAttribute',
]);

/**
 * Objects that need no warning: they refer to other files, or don't describe data. Associations are reported
 * separately.
 */
const silentTypes: ReadonlySet<string> = new Set([
  'Shortcut',
  'TargetModel',
  'Group',
  'Association',
  'AssociationLink',
]);
