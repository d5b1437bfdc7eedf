import { supportMailAddress } from '../../../config/texts/addresses.ts';
import { getText } from '../../../config/texts/getText.ts';

export interface Failure {
  readonly subject: string;
  readonly message: string;
  /** For the developer who reads the letter. */
  readonly details: string;
  /** What was running: the application's version, the target of the model. */
  readonly facts: readonly string[];
}

interface Letter {
  readonly subject: string;
  readonly body: string;
}

/** A letter to support with what is known. Only the person can tell what they were doing: the letter asks for it. */
export const createEmailErrorReport = ({ subject, message, details, facts }: Failure): Letter => {
  const sections = [
    ['LETTER_BODY___CONTEXT_HEADER', 'LETTER_BODY___CONTEXT_DESCRIPTION'],
    ['LETTER_BODY___STEPS_TO_REPRODUCE_HEADER', 'LETTER_BODY___STEPS_TO_REPRODUCE_DESCRIPTION'],
    ['LETTER_BODY___ACTUAL_BEHAVIOUR_HEADER', 'LETTER_BODY___ACTUAL_BEHAVIOUR_DESCRIPTION'],
    ['LETTER_BODY___EXPECTED_BEHAVIOUR_HEADER', 'LETTER_BODY___EXPECTED_BEHAVIOUR_DESCRIPTION'],
    ['LETTER_BODY___ADDITIONAL_INFORMATION_HEADER', 'LETTER_BODY___ADDITIONAL_INFORMATION_DESCRIPTION'],
  ] as const;
  const blocks = [
    message.slice(0, longestMessage),
    ...sections.map(([header, description]) => `${getText(header)}\n${getText(description)}`),
    [getText('LETTER_BODY___LOG_INFO'), ...facts].join('\n'),
    details,
  ];
  return { subject, body: blocks.filter(Boolean).join('\n\n') };
};

/** Windows passes no longer address on, and the person would see no letter at all. The log file has the rest. */
const longestAddress = 2000;
const longestMessage = 400;

/** An address that opens the person's mail program with the letter in it. */
export const toMailAddress = ({ subject, body }: Letter): string => {
  let address = `${supportMailAddress || 'mailto:'}?subject=${encodeURIComponent(subject.toWellFormed())}&body=`;
  for (const letter of body.toWellFormed()) {
    const written = encodeURIComponent(letter);
    if (address.length + written.length > longestAddress) break;
    address += written;
  }
  return address;
};
