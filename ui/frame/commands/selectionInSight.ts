/** The diagram in front and the object browser. Each answers whether the person is there, with all that is selected in sight. */
const places = new Set<() => boolean>();

/** Returns a function that removes the place again. */
export const addSelectionPlace = (isSelectionMeant: () => boolean): (() => void) => {
  places.add(isSelectionMeant);
  return () => void places.delete(isSelectionMeant);
};

/**
 * Whether "Delete" means the selection. After the person has turned to anything else, such as a list of the properties
 * pane or a script, it means that.
 */
export const isSelectionMeant = (): boolean => [...places].some((isMeantThere) => isMeantThere());
