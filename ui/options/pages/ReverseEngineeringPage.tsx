import { Check, Count, partsOf, Radios, readBetween, Section, textOf, type PageProps } from '../controls.tsx';
import { SecretRow } from './SecretRow.tsx';
import { readPercent } from '../draft.ts';

const samplings = { absolute: textOf('MODAL_WINDOW___ABSOLUTE'), relative: textOf('MODAL_WINDOW___RELATIVE') };
const orders = {
  field: textOf('OPTIONS___KEEP_FIELD_ORDER'),
  alphabetical: textOf('MODAL_WINDOW___ALPHABETICAL_ORDER'),
};

export const ReverseEngineeringPage = ({ draft, problem }: PageProps) => {
  const options = partsOf(partsOf(draft)('reverseEngineering'));
  const sampling = partsOf(options('recordSampling'));
  const pagination = partsOf(options('pagination'));
  return (
    <>
      <Section heading="MODAL_WINDOW___RECORD_SAMPLING">
        <p>{textOf('MODAL_WINDOW___RECORDS_MAX_WARNING_MESSAGE')}</p>
        <Radios choices={samplings} {...sampling('active')} />
        {sampling('active').value === 'absolute' ? (
          <Count
            key="absolute"
            label={textOf('OPTIONS___RECORDS')}
            problem={problem?.option === 'absoluteSampling' && problem.message}
            {...partsOf(sampling('absolute'))('value')}
          />
        ) : (
          <Count
            key="relative"
            label={textOf('OPTIONS___PERCENT')}
            hint={textOf('MODAL_WINDOW___RECORDS_RELATIVE_MAX_WARNING_MESSAGE')}
            read={readPercent}
            {...partsOf(sampling('relative'))('value')}
          />
        )}
        <Count label={textOf('OPTIONS___MOST_RECORDS')} {...sampling('maxValue')} />
      </Section>
      <Section heading="OPTIONS___DATABASES">
        <Check label={textOf('MODAL_WINDOW___INCLUDE_SYSTEM_COLLECTION')} {...options('includeSystemCollection')} />
        <Check label={textOf('OPTIONS___INCLUDE_EMPTY_COLLECTIONS')} {...options('includeEmptyCollection')} />
        <Check label={textOf('MODAL_WINDOW___ENABLE_PAGINATION')} {...pagination('enabled')} />
        <Count
          label={textOf('MODAL_WINDOW___PAGINATION_NUMBER')}
          isDisabled={!pagination('enabled').value}
          problem={problem?.option === 'pagination' && problem.message}
          {...pagination('value')}
        />
        <Count label={textOf('MODAL_WINDOW___QUERY_REQUEST_TIMEOUT')} {...options('queryRequestTimeout')} />
        <SecretRow
          label={textOf('OPTIONS___CONNECTION_FILE_KEY')}
          hint={textOf('OPTIONS___CONNECTION_FILE_KEY_HINT')}
          secretKey="connectionFileKey"
        />
      </Section>
      <Section heading="MODAL_WINDOW___PATTERN_FIELDS">
        <Count
          label={textOf('MODAL_WINDOW___PATTERN_FIELDS_DISTANCE')}
          read={readBetween(0)}
          {...options('patternDetectionDistance')}
        />
        <Check
          label={textOf('MODAL_WINDOW___PATTERN_FIELDS_COMBINE_SIMILAR_PATTERNS')}
          {...options('combineSimilarPatterns')}
        />
      </Section>
      <Section heading="OPTIONS___FIELD_INFERENCE">
        <Radios choices={orders} {...partsOf(options('fieldInference'))('active')} />
      </Section>
    </>
  );
};
