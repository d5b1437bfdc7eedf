/*
 * Lets the user set the default folders, two files and the rules for structured script paths. The
 * folder inputs are generated from a table, and the files follow with the extensions they accept.
 * The controls write through partsOf into two parts of the draft, paths and forwardEngineering.
 */
import type { TextKey } from '../../../config/texts/getText.ts';
import { useWindowState } from '../../frame/hooks.tsx';
import { isRepositoryOpen } from '../../git/gitContext.ts';
import { Check } from '../../look/Check.tsx';
import type { FileCategory } from '../../store/options.ts';
import { partsOf, Path, Section, wordsOf, type PageProps } from '../controls.tsx';

/**
 * The order here is the order on the page. The first item of a pair is the key under the draft's
 * paths and also the React key, so a category may occur only once.
 */
const folders: readonly (readonly [FileCategory, TextKey])[] = [
  ['models', 'MODAL_WINDOW___PATH_MODELS'],
  ['forwardEngineering', 'MODAL_WINDOW___PATH_FORWARD_ENGINEERING'],
  ['reverseEngineering', 'MODAL_WINDOW___PATH_REVERSE_ENGINEERING'],
  ['certificates', 'MODAL_WINDOW___PATH_SSL_CERTIFICATES'],
  ['documentation', 'MODAL_WINDOW___PATH_DOCUMENTATION'],
  ['externalDefinitions', 'MODAL_WINDOW___PATH_EXTERNAL_DEFINITIONS'],
  ['verificationReports', 'MODAL_WINDOW___VERIFY_DATA_MODEL_REPORTS_PATH'],
];

/**
 * Shown only at the models folder, and only while a repository is open; the other folders get
 * undefined as their hint.
 */
const repositoryHint = wordsOf('MODAL_WINDOW___OPTIONS_MODELS_PATH_ROZEVADER_WARNING_MESSAGE');

export const PathsPage = ({ draft }: PageProps) => {
  const paths = partsOf(partsOf(draft)('paths'));
  // These two switches sit with the paths on screen but are stored under forwardEngineering, the
  // same part of the draft that ForwardEngineeringPage edits.
  const scripts = partsOf(partsOf(draft)('forwardEngineering'));
  const isInRepository = useWindowState(isRepositoryOpen);
  return (
    <>
      <Section>
        {folders.map(([category, text]) => (
          <Path
            key={category}
            label={wordsOf(text)}
            hint={category === 'models' && isInRepository ? repositoryHint : undefined}
            {...paths(category)}
          />
        ))}
        <Path label={wordsOf('MODAL_WINDOW___API_TEMPLATE')} extensions={['json']} {...paths('apiTemplatePath')} />
        <Path label={wordsOf('MODAL_WINDOW___GLOSSARY_PATH')} extensions={['csv']} {...paths('glossaryPath')} />
      </Section>
      <Section heading="MODAL_WINDOW___SAMPLE_SCHEMA_SCRIPT">
        <Check label={wordsOf('MODAL_WINDOW___STRUCTURED_PATH')} {...scripts('useStructuredPath')} />
        <Check label={wordsOf('MODAL_WINDOW___SKIP_UNDEFINED_LEVEL')} {...scripts('skipUndefinedLevel')} />
      </Section>
    </>
  );
};
