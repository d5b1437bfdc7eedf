/*
 * Edits the naming conventions of one target at a time and shows their effect on sample names. The
 * selected link decides which entry of the draft's targetOptions is bound; naming wraps that entry
 * with its fallbacks, and the controls and Conversions work through it. A vocabulary file named in
 * the options is read into local state by useVocabulary and joined to the options for the
 * previews. If a model is open, a separate part of the draft holds whether and where the
 * conventions are to be applied to it.
 */
import { useEffect, useState } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import type { NamingScope } from '../../../modelling/names/conventions/applyToModel.ts';
import { getBusinessName, getTechnicalName } from '../../../modelling/names/conventions/convertName.ts';
import {
  defaultNamingOptions,
  getVocabularyPath,
  type NamingConvention,
  type NamingOptions,
} from '../../../modelling/names/conventions/namingOptions.ts';
import type { Vocabulary } from '../../../modelling/names/conventions/vocabulary.ts';
import { loadVocabulary, readVocabularyFile } from '../../editing/names/namingConvention.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Check } from '../../look/Check.tsx';
import { couplingTexts } from '../../naming/namingTexts.ts';
import { getUsualScope, ScopeChoice } from '../../naming/ScopeChoice.tsx';
import {
  Button,
  partsOf,
  Path,
  Radios,
  Row,
  Section,
  Select,
  Text,
  wordsOf,
  useTargetChoice,
  type Bound,
  type PageProps,
} from '../controls.tsx';
import { exportNamingOptions, importNamingOptions } from '../namingFiles.ts';
import { businessCases, displayNames, invalidCharacters, sources, technicalCases } from './namingChoices.ts';

export const NamingPage = ({ draft }: PageProps) => {
  const dispatch = useWindowDispatch();
  const { link, setLink, saved, isOpen, select } = useTargetChoice();
  const all = partsOf(partsOf(draft)('targetOptions'));
  // Takes the target as a parameter, as an import may concern another one than is selected. The
  // target's other draft options are spread first and so survive, and a target without an entry in
  // the draft gets one.
  const change = (target: string, namingConventions: NamingOptions) =>
    all(target).onChange({ ...all(target).value, namingConventions });
  // Reads from the draft first, then from the saved options, then from the defaults. The first
  // change therefore starts from what is shown and puts a full NamingOptions in the draft, which
  // takes precedence from then on.
  const naming: Bound<NamingOptions> = {
    value: all(link).value?.namingConventions ?? saved?.namingConventions ?? defaultNamingOptions,
    onChange: (changed) => change(link, changed),
  };
  const options = partsOf(naming);
  const source = partsOf(options('conversionSource'));
  // The path comes from the bound options, so the previews follow a file that is chosen but not
  // yet saved.
  const { vocabulary, readAgain } = useVocabulary(getVocabularyPath(naming.value));
  const importOptions = async () => {
    const imported = await dispatch(importNamingOptions);
    // No result from the import leaves both the draft and the selection untouched.
    if (!imported) return;
    change(imported.target, imported.options);
    // Selects the target that the imported options belong to, so that the page shows what has just
    // been put in the draft.
    setLink(imported.target);
  };

  return (
    <>
      <Section>
        {select}
        <Select
          label={wordsOf('MODAL_WINDOW___OPTIONS_DEFAULT_NAME_COUPLING')}
          choices={couplingTexts}
          {...options('nameCoupling')}
        />
        <Select label={wordsOf('OPTIONS___SHOWN_NAME')} choices={displayNames} {...options('displayName')} />
        <Radios choices={sources} {...source('type')} />
        {source('type').value === 'file' && (
          <div className="indented">
            <Path
              label={wordsOf('OPTIONS___CONVERSION_FILE')}
              hint={
                vocabulary
                  ? getText('OPTIONS___TERMS_READ', { count: vocabulary.length })
                  : wordsOf('OPTIONS___CONVERSION_FILE_HINT')
              }
              extensions={['csv']}
              {...source('pathToFile')}
            />
            <div className="values">
              <Check
                label={wordsOf('MODAL_WINDOW___OPTIONS_ENABLE_AUTO_COMPLETE')}
                {...options('enableAutoComplete')}
              />
              <Button text="MODAL_WINDOW___UPDATE_NAMING_CONVENTION" onPress={readAgain} />
            </div>
          </div>
        )}
      </Section>
      <Conversions naming={naming} convention={{ ...naming.value, vocabulary }} />
      {isOpen && <ScopeSection scope={partsOf(draft)('namingScope')} canClear={naming.value.nameCoupling === 'no'} />}
      <Section>
        <div className="values">
          <Button
            text="MODAL_WINDOW___BUTTON_EXPORT"
            onPress={() => dispatch(exportNamingOptions({ target: link, options: naming.value }))}
          />
          <Button text="MODAL_WINDOW___BUTTON_IMPORT" onPress={importOptions} />
        </div>
      </Section>
    </>
  );
};

/** Each direction with a name to try its rules on. */
const Conversions = ({
  naming,
  convention,
}: {
  readonly naming: Bound<NamingOptions>;
  /**
   * The options of naming together with the vocabulary, which is undefined while no file has been
   * read for the current path.
   */
  readonly convention: NamingConvention;
}) => {
  // Both directions are bound through the same naming, so an edit in either ends in the onChange
  // of the page and comes back as a new convention, with which the two previews are computed
  // again.
  const technical = partsOf(partsOf(naming)('businessToTechnicalConversion'));
  const business = partsOf(partsOf(naming)('technicalToBusinessConversion'));
  // The samples are local state: typing in them tries the rules and doesn't touch the draft. The
  // two defaults are the same phrase in both forms, and each runs through one direction only.
  const [name, setName] = useState('Customer date of birth');
  const [code, setCode] = useState('customer_date_of_birth');
  // The labels serve both sections with their roles swapped: the business name is the input of the
  // first and the output of the second.
  const businessName = displayNames.business;
  const technicalName = displayNames.technical;
  return (
    <>
      <Section heading="MODAL_WINDOW___OPTIONS_BUSINESS_TO_TECHNICAL_CONVERSION">
        <Select
          label={wordsOf('MODAL_WINDOW___OPTIONS_CASE_CONVERSION')}
          choices={technicalCases}
          {...technical('caseType')}
        />
        <Select
          label={wordsOf('MODAL_WINDOW___OPTIONS_INVALID_CHARACTERS')}
          choices={invalidCharacters}
          {...technical('invalidCharacters')}
        />
        {technical('invalidCharacters').value === 'replace' && (
          <Text label={invalidCharacters.replace} {...technical('replaceBy')} />
        )}
        <Check label={wordsOf('MODAL_WINDOW___OPTIONS_REMOVE_VOWELS')} {...technical('removeVowels')} />
        <Text label={businessName} value={name} onChange={setName} />
        <Row label={technicalName} input={(id) => <output id={id}>{getTechnicalName(name, convention)}</output>} />
      </Section>
      <Section heading="MODAL_WINDOW___OPTIONS_TECHNICAL_TO_BUSINESS_CONVERSION">
        <Select
          label={wordsOf('MODAL_WINDOW___OPTIONS_CASE_CONVERSION')}
          choices={businessCases}
          {...business('caseType')}
        />
        <Text label={technicalName} value={code} onChange={setCode} />
        <Row label={businessName} input={(id) => <output id={id}>{getBusinessName(code, convention)}</output>} />
      </Section>
    </>
  );
};

/**
 * Whether to apply is expressed by the scope being there at all. Ticking the box creates {
 * applyTo: usualScope }; unticking sets undefined, which also drops the choice about clearing, so
 * ticking again starts afresh. Clearing technical names is offered only when nameCoupling is 'no';
 * otherwise that box is disabled and shown unticked whatever the scope holds.
 */
const ScopeSection = ({
  scope: { value, onChange },
  canClear,
}: {
  readonly scope: Bound<NamingScope | undefined>;
  readonly canClear: boolean;
}) => {
  const usualScope = useWindowState(getUsualScope);
  return (
    <Section heading="MODAL_WINDOW___OPTIONS_APPLY_CONFIG">
      <Check
        label={wordsOf('MODAL_WINDOW___OPTIONS_APPLY_NAMING_OPTIONS')}
        value={value !== undefined}
        onChange={(isWanted) => onChange(isWanted ? { applyTo: usualScope } : undefined)}
      />
      {value && (
        <div className="indented">
          <ScopeChoice {...partsOf({ value, onChange })('applyTo')} />
          <Check
            label={wordsOf('MODAL_WINDOW___OPTIONS_CLEAR_TECHNICAL_NAMES')}
            isDisabled={!canClear}
            value={canClear && value.clearTechnicalNames === true}
            onChange={(clearTechnicalNames) => onChange({ ...value, clearTechnicalNames })}
          />
        </div>
      )}
    </Section>
  );
};

/**
 * Reads the file whenever the path changes or readAgain is called, and returns its content only
 * for the path it was read from. Without a path nothing is read.
 */
const useVocabulary = (path: string | undefined) => {
  const dispatch = useWindowDispatch();
  // The path is stored with the content so that a result can be matched with the current path at
  // the return. A failed reading resets this to undefined.
  const [read, setRead] = useState<{ readonly path: string; readonly vocabulary: Vocabulary }>();
  // Exists only to be a dependency of the effect: the same path alone wouldn't run it again, but
  // going from 0 to 1 does.
  const [readings, setReadings] = useState(0);
  useEffect(() => {
    // The input of the path tells of a file that isn't there.
    if (path)
      dispatch(readVocabularyFile(path)).then(
        (vocabulary) => setRead({ path, vocabulary }),
        () => setRead(undefined),
      );
  }, [dispatch, path, readings]);
  const readAgain = () => {
    setReadings(readings + 1);
    // Besides the copy for this page's previews, the window's action loadVocabulary is run, and
    // its result is returned to the button.
    return dispatch(loadVocabulary);
  };
  // When the path goes from a.csv to b.csv, the content of a.csv is withheld at once, so the
  // previews and the count of terms don't use it while b.csv is being read.
  return { vocabulary: read?.path === path ? read?.vocabulary : undefined, readAgain };
};
