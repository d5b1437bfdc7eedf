import { ownValue } from '../../model/objects.ts';
import type { TargetConfigs } from '../target.ts';
import { findText } from '../texts/getText.ts';
import type { Mark } from './checks/propertyCheck.ts';

/** The message about a wrong value. Nothing for a correct one, or if the target has no text. */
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
  /** The target's word for the kind of item with this name: "Collection". */
  readonly itemName?: string;
}
