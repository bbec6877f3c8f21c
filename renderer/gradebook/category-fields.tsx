import { parseHundredths } from '#shared/grades/units';
import { IPC } from '#shared/ipc/channels';
import { TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { NumberField } from '../common/number-fields';
import { errorMessage } from '../common/press';

export interface TypedCategory {
  name: string;
  weight: string;
  dropLowest: string;
}

export const NEW_CATEGORY: TypedCategory = { name: '', weight: '', dropLowest: '0' };

/**
 * Returns the values that were typed. If one is wrong, `problem` is the message, and `problemField` says where it belongs.
 */
export function readCategory(typed: TypedCategory, weightLabel: string) {
  const name = typed.name.trim();
  const read = {
    name,
    weight: 0,
    dropLowest: Number(typed.dropLowest),
    problem: null as string | null,
    problemField: name === '' ? 'name' : 'weight',
  };
  const weight = Number(typed.weight);
  if (name === '' || weight <= 0) {
    return { ...read, problem: 'A category needs a name and a weight greater than zero.' };
  }
  // The weight is no number. Its field shows a message about that itself.
  if (Number.isNaN(weight)) return read;
  try {
    return { ...read, weight: parseHundredths(typed.weight, { field: weightLabel }) };
  } catch (refusal) {
    return { ...read, problem: errorMessage(refusal) };
  }
}

interface CategoryFieldsProps {
  /** The ids of the three fields begin with this. */
  id: string;
  labels: [name: string, weight: string];
  hints?: [name: string, weight: string];
  typed: TypedCategory;
  onType: (typed: TypedCategory) => void;
}

export function CategoryFields({ id, labels, hints, typed, onType }: CategoryFieldsProps) {
  const type = (field: keyof TypedCategory) => (text: string) => onType({ ...typed, [field]: text });
  return (
    <div className="category-fields">
      <TextField
        id={`${id}-name`}
        label={labels[0]}
        hint={hints?.[0]}
        longest={limitsOf(IPC.gradeCreateCategory, 'name').longest}
        value={typed.name}
        onChange={type('name')}
      />
      <NumberField
        id={`${id}-weight`}
        step="any"
        label={labels[1]}
        hint={hints?.[1]}
        value={typed.weight}
        onChange={type('weight')}
      />
      <NumberField
        id={`${id}-drop`}
        label="Drop lowest"
        {...limitsOf(IPC.gradeCreateCategory, 'dropLowest')}
        value={typed.dropLowest}
        onChange={type('dropLowest')}
      />
    </div>
  );
}
