import { listOrEmpty } from '../../model/objects.ts';

/** A plugin may return anything in place of a list of names. */
export const listTexts = (value: unknown): readonly string[] => listOrEmpty(value).map(String);
