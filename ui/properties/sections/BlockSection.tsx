import { getText } from '../../../config/texts/getText.ts';
import { isRecord } from '../../../model/objects.ts';
import { prepareProperties } from '../../../modelling/pane/settings.ts';
import { useWindowDispatch } from '../../shell/hooks.tsx';
import { removeRow } from '../editProperty.ts';
import { getPlaceKey, ownerInside, textOf, type Values } from '../owner.ts';
import { usePane, type SectionProps } from '../paneContext.tsx';
import { ToolButton } from '../ToolButton.tsx';
import { useFold } from '../useFold.tsx';
import { SectionHeader } from './SectionHeader.tsx';

/** Properties that belong together in a record of their own. The record is there as soon as one of them has a value. */
export const BlockSection = ({ owner, descriptor, value, isDisabled, tooltip }: SectionProps) => {
  const { selection, context, Properties } = usePane();
  const dispatch = useWindowDispatch();
  const { fieldKeyword = '', fieldType, structure = [], removeAction } = descriptor;
  const block: Values = isRecord(value) ? value : noValues;
  const isPresent = block !== noValues;
  const [isOpen, toggle] = useFold(getPlaceKey(owner, fieldKeyword), isPresent || fieldType === 'shardingBlock');

  return (
    <section className="group">
      <SectionHeader descriptor={descriptor} tooltip={tooltip} isOpen={isOpen} onToggle={toggle}>
        {isPresent && !isDisabled && removeAction && (
          <ToolButton
            icon="trash2"
            text={getText(selection.target, 'TOOLTIPS___DELETE')}
            onPress={() => dispatch(removeRow({ owner, descriptor, id: textOf(block['id']) }))}
          />
        )}
      </SectionHeader>
      {isOpen && (
        <div className="entry">
          <Properties
            owner={ownerInside(owner, fieldKeyword, block)}
            descriptors={prepareProperties(selection, structure, block, context)}
          />
        </div>
      )}
    </section>
  );
};

const noValues: Values = {};
