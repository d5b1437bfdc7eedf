/*
 * Finds the field behind a value in a document, one level at a time, by property name or array
 * place. References are followed, so a result can serve as the next parent.
 */
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { isChoice, isSubschema } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { findDefinition } from '../jsonSchema/findDefinition.ts';

/** Creates a function that returns the field for each value of an object or an array in a document. */
export const createFieldFinder = (
  parent: TreeItem | undefined,
  around: { readonly model: Model; readonly root: TreeItem },
) => {
  const children = listChildren(parent);
  const named = new Map(children.map((field) => [field.sampleName || getNameInDatabase(field), field]));
  // The depth limit ends a chain of references that leads back to itself.
  const resolve = (item: TreeItem | undefined, depth = 0): TreeItem | undefined =>
    item && isReference(item) && depth < 100 ? resolve(findDefinition(item, around), depth + 1) : item;

  // Places behind the last child use that child: with two children, place 5 gives the second.
  return (step: string | number): TreeItem | undefined =>
    resolve(typeof step === 'string' ? named.get(step) : (children[step] ?? children.at(-1)));
};

const listChildren = (item: TreeItem | undefined): readonly TreeItem[] =>
  (item?.properties ?? []).flatMap((child) => (isChoice(child) || isSubschema(child) ? listChildren(child) : child));
