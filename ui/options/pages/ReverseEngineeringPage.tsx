/*
 * Lays out one page of the options dialog, whose controls edit the reverseEngineering part of the
 * draft. Each partsOf call steps one level down and gives a function from an option's name to the
 * props of its control, so spreading the result both shows the value and wires the change. Only
 * the row for connectionFileKey goes round the draft. A problem arrives from outside and is shown
 * beside the field that it names.
 */
import { capitalize } from '../../../common/capitalize.ts';
import { Check } from '../../look/Check.tsx';
import { Count, partsOf, Radios, readBetween, Section, useTargetWords, wordsOf, type PageProps } from '../controls.tsx';
import { SecretRow } from './SecretRow.tsx';
import { readPercent } from '../draft.ts';

/**
 * The keys are the values that the radio buttons store in active, and the page compares against
 * them, so they must match the names under recordSampling. The words don't depend on the target,
 * so one lookup at load is enough.
 */
const samplings = { absolute: wordsOf('MODAL_WINDOW___ABSOLUTE'), relative: wordsOf('MODAL_WINDOW___RELATIVE') };

export const ReverseEngineeringPage = ({ draft, problem }: PageProps) => {
  const options = partsOf(partsOf(draft)('reverseEngineering'));
  const sampling = partsOf(options('recordSampling'));
  const pagination = partsOf(options('pagination'));
  // A hook supplies these words, so the orders below are built at each render and not once at load
  // like samplings.
  const targetWordsOf = useTargetWords();
  const orders = {
    field: targetWordsOf('MODAL_WINDOW___KEEP_FIELD_ORDER'),
    alphabetical: wordsOf('MODAL_WINDOW___ALPHABETICAL_ORDER'),
  };
  // The two sampling counts have different keys, so switching between them mounts a fresh input
  // instead of reusing one with another reader. With absolute active, the field edits
  // absolute.value and can show the absoluteSampling problem; otherwise it edits relative.value
  // through readPercent. The pagination number is disabled, not hidden, while its check is off.
  return (
    <>
      <Section heading="MODAL_WINDOW___RECORD_SAMPLING">
        <p>{wordsOf('MODAL_WINDOW___RECORDS_MAX_WARNING_MESSAGE')}</p>
        <Radios choices={samplings} {...sampling('active')} />
        {sampling('active').value === 'absolute' ? (
          <Count
            key="absolute"
            label={wordsOf('OPTIONS___RECORDS')}
            problem={problem?.option === 'absoluteSampling' && problem.message}
            {...partsOf(sampling('absolute'))('value')}
          />
        ) : (
          <Count
            key="relative"
            label={wordsOf('OPTIONS___PERCENT')}
            hint={wordsOf('MODAL_WINDOW___RECORDS_RELATIVE_MAX_WARNING_MESSAGE')}
            read={readPercent}
            {...partsOf(sampling('relative'))('value')}
          />
        )}
        <Count label={capitalize(targetWordsOf('MODAL_WINDOW___RECORDS_MAX'))} {...sampling('maxValue')} />
      </Section>
      <Section heading="OPTIONS___DATABASES">
        <Check
          label={targetWordsOf('MODAL_WINDOW___INCLUDE_SYSTEM_COLLECTION')}
          {...options('includeSystemCollection')}
        />
        <Check
          label={targetWordsOf('MODAL_WINDOW___INCLUDE_EMPTY_COLLECTION')}
          {...options('includeEmptyCollection')}
        />
        <Check label={wordsOf('MODAL_WINDOW___ENABLE_PAGINATION')} {...pagination('enabled')} />
        <Count
          label={wordsOf('MODAL_WINDOW___PAGINATION_NUMBER')}
          isDisabled={!pagination('enabled').value}
          problem={problem?.option === 'pagination' && problem.message}
          {...pagination('value')}
        />
        <Count label={wordsOf('MODAL_WINDOW___QUERY_REQUEST_TIMEOUT')} {...options('queryRequestTimeout')} />
        <SecretRow
          label={wordsOf('OPTIONS___CONNECTION_FILE_KEY')}
          hint={wordsOf('OPTIONS___CONNECTION_FILE_KEY_HINT')}
          secretKey="connectionFileKey"
        />
      </Section>
      <Section heading="MODAL_WINDOW___PATTERN_FIELDS">
        <Count
          label={wordsOf('MODAL_WINDOW___PATTERN_FIELDS_DISTANCE')}
          read={readBetween(0)}
          {...options('patternDetectionDistance')}
        />
        <Check
          label={wordsOf('MODAL_WINDOW___PATTERN_FIELDS_COMBINE_SIMILAR_PATTERNS')}
          {...options('combineSimilarPatterns')}
        />
      </Section>
      <Section heading="MODAL_WINDOW___FIELD_INFERENCE">
        <Radios choices={orders} {...partsOf(options('fieldInference'))('active')} />
      </Section>
    </>
  );
};
