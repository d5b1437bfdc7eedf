import { ownValue } from '../../model/objects.ts';
import type { TargetConfigs } from '../target.ts';
import { findText } from '../texts/getText.ts';
import type { Mark } from './checks/propertyCheck.ts';

/** What is said about a wrong value. A value that is right, or that the target has no words for, gives nothing. */
export const getErrorMessage = ({ target, keyword, mark, itemName = '' }: MessageRequest): string | undefined => {
  if (mark === 'outerBlanks') return findText(target, 'PROPERTIES_PANE___OUTER_BLANKS_ERROR');
  const { defaults } = target.fieldConfiguration;
  const editor = ownValue(defaults, keyword);
  if (mark === false || !editor) return undefined;

  const reason = mark === true ? undefined : editor[mark];
  const message = reason ?? editor[`errMessage_${target.target.link}`] ?? editor.errMessage;
  return message === undefined ? undefined : (findText(target, message, { entity: itemName }) ?? message);
};

export interface MessageRequest {
  readonly target: Pick<TargetConfigs, 'target' | 'fieldConfiguration' | 'enDbJson'>;
  readonly keyword: string;
  readonly mark: Mark;
  /** What the target calls an item of the kind that has the name: "Collection". */
  readonly itemName?: string;
}
