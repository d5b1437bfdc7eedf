interface PressedKey {
  readonly key: string;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
}

/** In a text of several lines, Enter alone begins the next one. */
export const isSubmitKey = ({ key, ctrlKey, metaKey }: PressedKey): boolean => key === 'Enter' && (ctrlKey || metaKey);
