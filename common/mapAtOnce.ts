/** The results in the order of the items. Only so many are worked on at a time, and none is begun after a failure. */
export const mapAtOnce = async <Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Promise<Result>,
  atOnce = 10,
): Promise<readonly Result[]> => {
  const results: Result[] = [];
  const waiting = items.entries();
  let hasFailed = false;
  const serve = async (): Promise<void> => {
    for (const [index, item] of waiting) {
      if (hasFailed) return;
      results[index] = await work(item);
    }
  };

  await Promise.all(Array.from({ length: atOnce }, serve)).finally(() => (hasFailed = true));
  return results;
};
