/** An entry as the menus' configuration has it. Its parent's id is the verb: "add", "insert" or "append". */
export interface MenuConfigEntry {
  readonly id?: string;
  readonly parent?: MenuConfigEntry;
}

/** The name of the operation that a menu entry runs; `false` where it runs none. */
export const getFunctionName = (
  name: string | undefined,
  item: { readonly id?: string } | undefined,
  { id, parent }: MenuConfigEntry,
): string | false => {
  if (name) return name;
  if (!id) return false;

  const ofItem = itemSuffixes.get(item?.id ?? '');
  if (ofItem) return id + ofItem;
  const ofEntry = entrySuffixes.get(id);
  if (ofEntry) return (parent?.id ?? '') + ofEntry;
  if (id === 'subschema') return `${id}Subschema`;
  if (id === 'reference') return item?.id === 'externalReference' && getParentActionType(parent);
  if (references.has(id)) return getParentActionType(parent);

  return replacements.has(id) ? 'replaceByDefinition' : false;
};

/** "add" gives "addReference". */
const getParentActionType = (parent: MenuConfigEntry | undefined): string | false =>
  parent?.id ? `${parent.id}Reference` : false;

const itemSuffixes: ReadonlyMap<string, string> = new Map([
  ['subschema', 'Subschema'],
  ['dbRef', 'DbRef'],
  ['existField', 'ExistField'],
  ['addFieldToView', 'FieldToView'],
  ['addJoinSubqueryToView', 'JoinSubqueryToView'],
  ['addFieldToJoinSubquery', 'FieldToJoinSubquery'],
  ['addLookupToView', 'LookupToView'],
  ['conditional', 'Conditional'],
]);

const entrySuffixes: ReadonlyMap<string, string> = new Map([
  ['field', 'Field'],
  ['patternfield', 'PatternField'],
  ['choice', 'Choice'],
  ['array_item', 'ArrayItem'],
]);

const references: ReadonlySet<string> = new Set(['internalReference', 'modelReference', 'externalReference']);
const replacements: ReadonlySet<string> = new Set(['replaceByModelDefinition', 'replaceByInternalDefinition']);
