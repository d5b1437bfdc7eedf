import { isRecord } from '../../model/objects.ts';

/** What narrows or orders a sample is an object in JSON, or nothing. */
export const isCriteria = (text = ''): boolean => {
  try {
    return isRecord(JSON.parse(text.trim() || '{}'));
  } catch {
    return false;
  }
};
