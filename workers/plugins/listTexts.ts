import { listOrEmpty } from '../../model/objects.ts';

/** Where a list of names is expected, a plugin may give anything. */
export const listTexts = (value: unknown): readonly string[] => listOrEmpty(value).map(String);
