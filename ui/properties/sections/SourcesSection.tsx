/*
 * Splits the sources of a field by whether they can still be resolved in the model. If all can, an
 * ordinary GroupSection gets the props unchanged. Otherwise there are two: one for the resolved
 * sources, and a disabled one whose heading has a button for removing the unresolved ones instead
 * of one that adds a row.
 */
import { disableField } from '../../../config/levels/shared/fieldSources.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { omit } from '../../../model/objects.ts';
import { isUnresolved } from '../../../modelling/lineage/shownSources.ts';
import type { FieldSource } from '../../../modelling/lineage/sources.ts';
import { removeSelectedObjectSources } from '../../editing/items/sources.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { usePane, type SectionProps } from '../paneContext.tsx';
import { GroupSection } from './GroupSection.tsx';

/** Where the data of a field come from. Entries whose source has left the model stand apart. */
export const SourcesSection = (props: SectionProps) => {
  const { target, model } = usePane().selection;
  const dispatch = useWindowDispatch();
  const sources: readonly FieldSource[] = Array.isArray(props.value) ? props.value : [];
  // groupBy makes no entry for a group without members. Hence the default for resolved, and hence
  // an undefined unresolved means that there are none, which also holds for an empty list.
  const { resolved = [], unresolved } = Object.groupBy(sources, (each) =>
    isUnresolved(model, each) ? 'unresolved' : 'resolved',
  );
  if (!unresolved) return <GroupSection {...props} />;

  // Rows move by their places among all sources, and each of the two lists shows only some of them.
  const descriptor = omit(props.descriptor, ['moveAction']);
  // Replaces the heading's name for the second list. Its keyword differs as well, and as
  // GroupSection folds by keyword, the two lists don't share one.
  const fieldName = getTargetText(target, 'LINEAGE___UNRESOLVED_SOURCES');
  return (
    <>
      <GroupSection {...props} descriptor={descriptor} value={resolved} />
      <GroupSection
        {...props}
        descriptor={{
          ...descriptor,
          fieldName,
          fieldKeyword: 'unresolvedSources',
          structure: descriptor.structure?.map(disableField),
        }}
        value={unresolved}
        tooltip={getTargetText(target, 'LINEAGE___UNRESOLVED_SOURCES_TOOLTIP')}
        isDisabled
        tool={
          <ToolButton
            icon="trash2"
            text={getTargetText(target, 'LINEAGE___REMOVE_UNRESOLVED_SOURCES')}
            isDisabled={!model.isLineageEnabled}
            onPress={() => dispatch(removeSelectedObjectSources)}
          />
        }
      />
    </>
  );
};
