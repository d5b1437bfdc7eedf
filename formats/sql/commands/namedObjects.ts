export interface ObjectName {
  readonly schemaName?: string | undefined;
  readonly name: string;
}

/**
 * Finds objects by the names that later statements use. Case only counts if names differ in nothing else. A name
 * without a schema may be in any, and is looked for in the dialect's default schema first, since scripts mix the ways
 * of writing.
 */
export class NamedObjects<Item extends object> {
  readonly #namesakes = new Map<string, (ObjectName & { readonly item: Item })[]>();
  readonly #defaultSchemaName: string | undefined;
  readonly #searchPath: readonly string[];

  /** @param searchPath changes while the script runs */
  constructor(defaultSchemaName?: string, searchPath: readonly string[] = []) {
    this.#defaultSchemaName = defaultSchemaName;
    this.#searchPath = searchPath;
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

  find(wanted: ObjectName): Item | undefined {
    const found = this.#findIn(wanted);
    const [current, ...others] = this.#searchPath;
    if (found || !current || !isSameName(wanted.schemaName, current)) return found;
    return others.flatMap((schemaName) => this.#findIn({ ...wanted, schemaName }) ?? [])[0];
  }

  #findIn({ schemaName, name }: ObjectName): Item | undefined {
    const namesakes = (this.#namesakes.get(name.toLowerCase()) ?? []).filter(
      (entry) => !schemaName || !entry.schemaName || entry.schemaName.toLowerCase() === schemaName.toLowerCase(),
    );
    const exact = namesakes.find(
      (entry) => this.#getSchema(entry.schemaName) === this.#getSchema(schemaName) && entry.name === name,
    );
    return (exact ?? namesakes.find((entry) => entry.name === name) ?? namesakes[0])?.item;
  }

  /** For statements that remove or replace an object: a wrong guess would remove one that the script keeps. */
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
