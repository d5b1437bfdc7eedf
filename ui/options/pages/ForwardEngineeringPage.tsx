/*
 * Edits the options for generating scripts and, per target, the script generation choices and the
 * workbook columns. The general options are bound straight to the draft, while those of a target
 * are layered: what the draft holds for the chosen link goes over what is saved, and defaults fill
 * the rest. Edits are written to the draft's targetOptions under that link, so saved options are
 * read here but not changed.
 */
import { fakerLocales } from '../../../config/values/fakerLocales.ts';
import { completeGenerationChoices } from '../../../formats/scripts/generationOptions.ts';
import { getKind, listTargetKinds } from '../../../formats/scripts/kinds.ts';
import { getDefaultOptions, type WorkbookOptions } from '../../../formats/workbooks/workbookOptions.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { GenerationTable } from '../../scripts/GenerationOptions.tsx';
import { askForColumns, exportColumns, importColumns } from '../../workbooks/columnChoice.ts';
import { Button, Count, partsOf, Section, Select, wordsOf, useTargetChoice, type PageProps } from '../controls.tsx';

/**
 * The select takes an object from value to label, so each locale becomes both: a list of 'a' and
 * 'b' gives { a: 'a', b: 'b' }.
 */
const locales = Object.fromEntries(fakerLocales.map((locale) => [locale, locale]));

export const ForwardEngineeringPage = ({ draft }: PageProps) => {
  const options = partsOf(partsOf(draft)('forwardEngineering'));
  const { link, saved, target, select } = useTargetChoice();
  const kinds = target ? listTargetKinds(target).map((kindKey) => getKind({ target, kindKey })) : [];
  // The first kind with at least one generation option supplies the table. An absent or empty list
  // counts as none, and without a target kinds is empty, so the page then shows the text that says
  // options aren't supported.
  const kind = kinds.find(({ scriptGenerationOptions }) => scriptGenerationOptions?.length);
  // The draft's own entry for this link may be undefined, which spreads as nothing. The merge with
  // saved is shallow: a scriptGenerationOptions in the draft replaces the saved one whole, and
  // completeGenerationChoices gets the result.
  const own = partsOf(partsOf(draft)('targetOptions'))(link);

  return (
    <>
      <Section>
        <Select
          label={wordsOf('MODAL_WINDOW___FAKER_LOCALIZATION')}
          choices={locales}
          {...options('fakerLocalization')}
        />
      </Section>
      <Section heading="MODAL_WINDOW___APPLY_TO_INSTANCE">
        <Count
          label={wordsOf('MODAL_WINDOW___QUERY_REQUEST_TIMEOUT')}
          {...options('applyToInstanceQueryRequestTimeout')}
        />
      </Section>
      <Section heading="MODAL_WINDOW_SCRIPT_GENERATION_OPTIONS">
        {select}
        {kind ? (
          <div className="generation-options">
            <GenerationTable
              kind={kind}
              choices={completeGenerationChoices(kind, { ...saved, ...own.value }.scriptGenerationOptions)}
              onChange={(scriptGenerationOptions) => own.onChange({ ...own.value, scriptGenerationOptions })}
            />
          </div>
        ) : (
          <p>{wordsOf('FE_SCRIPT_GENERATION_OPTIONS_NOT_SUPPORTED')}</p>
        )}
      </Section>
      <WorkbookColumns draft={draft} />
    </>
  );
};

const WorkbookColumns = ({ draft }: Pick<PageProps, 'draft'>) => {
  const dispatch = useWindowDispatch();
  const { link, saved, target, select } = useTargetChoice();
  const { value, onChange } = partsOf(partsOf(draft)('targetOptions'))(link);
  // This return has to stay behind the hooks above, because React needs the same hooks in the same
  // order on each render, with or without a target.
  if (!target) return null;

  const options = { ...saved, ...value }.excelOptions ?? getDefaultOptions(target);
  // Both choosing and importing end here. An undefined result leaves the draft as it was;
  // otherwise the new columns replace excelOptions and the link's other draft options are kept.
  const changeColumns = (excelOptions: WorkbookOptions | undefined) =>
    excelOptions && onChange({ ...value, excelOptions });
  return (
    <Section heading="MODAL_WINDOW___EXCEL_EXPORT">
      {select}
      <span className="values">
        <Button
          text="WORKBOOKS___CHOOSE_COLUMNS"
          onPress={async () => changeColumns(await dispatch(askForColumns(target, options)))}
        />
        <Button text="MODAL_WINDOW___BUTTON_EXPORT" onPress={() => dispatch(exportColumns(options))} />
        <Button
          text="MODAL_WINDOW___BUTTON_IMPORT"
          onPress={async () => changeColumns(await dispatch(importColumns(target)))}
        />
      </span>
    </Section>
  );
};
