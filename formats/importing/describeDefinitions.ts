import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { getProperty, isBlank, pick, withChanges } from '../../model/objects.ts';
import { findPartners } from './findPartners.ts';
import type { Joining } from './joining.ts';

interface Defined {
  readonly joining: Joining;
  /** The model's fields that refer to a definition of the source now, by its id. */
  readonly defined: ReadonlyMap<Id, TreeItem>;
}

/**
 * The read item with what people have written below such fields in its definitions, wherever these say nothing, neither
 * in the source nor in the model.
 */
export const describeDefinitions = <Item extends TreeItem>(
  { own, read }: { readonly own: TreeItem; readonly read: Item },
  { joining, defined }: Defined,
): Item => {
  const { definitions } = read;
  if (defined.size === 0 || !definitions?.properties) return read;

  /** @param known the field that had the content before, and `partner` the model's definition, if it has one */
  const describeBelow = <Field extends TreeItem>(
    item: Field,
    known: TreeItem,
    partner: TreeItem | undefined,
  ): Field => {
    const sources = findPartners(known.properties, item.properties, joining);
    const partners = findPartners(partner?.properties, item.properties, joining);
    const properties = mapList(item.properties ?? [], (field) => {
      const source = sources.get(field.id);
      if (!source) return field;
      const own = partners.get(field.id);
      const isSilent = (word: string): boolean => [field, own].every((each) => isBlank(getProperty(each, word)));
      return describeBelow(withChanges(field, pick(source, words.filter(isSilent))), source, own);
    });
    return withChanges<TreeItem>(item, item.properties && { properties }) as Field;
  };
  const partners = findPartners(own.definitions?.properties, definitions.properties, joining);
  const properties = mapList(definitions.properties, (definition) => {
    const known = defined.get(definition.id);
    return known ? describeBelow(definition, known, partners.get(definition.id)) : definition;
  });
  return withChanges<TreeItem>(read, { definitions: withChanges(definitions, { properties }) }) as Item;
};

const words = ['description', 'comments', 'sample', 'lineageDescription', 'lineageTransformation'];
