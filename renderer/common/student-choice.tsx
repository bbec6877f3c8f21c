import { type ListedChild, toldApart } from '#shared/roster/names';
import type { Option } from './drop-down';
import { CHOOSE, ChoiceField, type ChoiceFieldProps } from './fields';

/** Returns an option for each child. Two children who go by the same name are shown with their full names. */
export const studentOptions = (students: readonly ListedChild[]): Option[] => {
  const names = toldApart(students);
  return students.map(({ id }, index) => ({ value: id, label: names[index] ?? '' }));
};

interface StudentChoiceProps extends Omit<ChoiceFieldProps<string>, 'options' | 'label'> {
  students: readonly ListedChild[];
}

/** A drop-down list of the children in a class. */
export function StudentChoice({ students, choose = CHOOSE, ...props }: StudentChoiceProps) {
  return <ChoiceField {...props} label="Student" choose={choose} options={studentOptions(students)} />;
}
