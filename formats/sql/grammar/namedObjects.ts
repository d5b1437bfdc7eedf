export interface ObjectName {
  readonly schemaName?: string | undefined;
  readonly name: string;
}

/**
 * Finds the objects that later statements mean. Letter case decides only between names that differ in nothing else, and
 * an object without a schema is found under any: scripts mix the ways of writing.
 */
export class NamedObjects<Item extends object> {
  readonly #namesakes = new Map<string, (ObjectName & { readonly item: Item })[]>();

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
    const exact = namesakes.find((entry) => entry.schemaName === schemaName && entry.name === name);
    return (exact ?? namesakes.find((entry) => entry.name === name) ?? namesakes[0])?.item;
  }
}
