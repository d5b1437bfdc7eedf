/** The diagram in front and the object browser. Each answers whether the person is there, with all that is selected in sight. */
const places = new Set<() => boolean>();

/** What comes back takes the place off again. */
export const addSelectionPlace = (isSelectionMeant: () => boolean): (() => void) => {
  places.add(isSelectionMeant);
  return () => void places.delete(isSelectionMeant);
};

/** Whoever has turned to anything else, such as a list of the properties pane or a script, means that with "Delete". */
export const isSelectionMeant = (): boolean => [...places].some((isMeantThere) => isMeantThere());
