export interface ObjectName {
  readonly schemaName?: string | undefined;
  readonly name: string;
}

/**
 * Finds the objects that later statements mean. Letter case decides only between names that differ in nothing else, and
 * an object without a schema is found under any, first in the one that the dialect means by default: scripts mix the
 * ways of writing.
 */
export class NamedObjects<Item extends object> {
  readonly #namesakes = new Map<string, (ObjectName & { readonly item: Item })[]>();
  readonly #defaultSchemaName: string | undefined;

  constructor(defaultSchemaName?: string) {
    this.#defaultSchemaName = defaultSchemaName;
  }

  add(name: ObjectName, item: Item): void {
    const key = name.name.toLowerCase();
    this.#namesakes.set(key, [...(this.#namesakes.get(key) ?? []), { ...name, item }]);
  }

  remove({ name }: ObjectName, item: Item): void {
    const key = name.toLowerCase();
    this.#namesakes.set(
      key,
      (this.#namesakes.get(key) ?? []).filter((entry) => entry.item !== item),
    );
  }

  find({ schemaName, name }: ObjectName): Item | undefined {
    const namesakes = (this.#namesakes.get(name.toLowerCase()) ?? []).filter(
      (entry) => !schemaName || !entry.schemaName || entry.schemaName.toLowerCase() === schemaName.toLowerCase(),
    );
    const exact = namesakes.find(
      (entry) => this.#getSchema(entry.schemaName) === this.#getSchema(schemaName) && entry.name === name,
    );
    return (exact ?? namesakes.find((entry) => entry.name === name) ?? namesakes[0])?.item;
  }

  /** For what removes or replaces an object: a guess would cost one that the script keeps. */
  findInSchema({ schemaName, name }: ObjectName, { matchCase = false } = {}): Item | undefined {
    const namesakes = this.#namesakes
      .get(name.toLowerCase())
      ?.filter((entry) => isSameName(this.#getSchema(entry.schemaName), this.#getSchema(schemaName)));
    return (namesakes?.find((entry) => entry.name === name) ?? (matchCase ? undefined : namesakes?.[0]))?.item;
  }

  #getSchema(schemaName: string | undefined): string | undefined {
    return schemaName || this.#defaultSchemaName;
  }
}

export const isSameName = (one: unknown, other: unknown): boolean =>
  one === other || (typeof one === 'string' && typeof other === 'string' && one.toLowerCase() === other.toLowerCase());

export const getFullName = ({ schemaName, name }: ObjectName): string => (schemaName ? `${schemaName}.${name}` : name);
