import { ExitPair } from '../common/document-exit';
import { usePress } from '../common/press';
import { type Destination, deliverTemplate, describeDelivery, wasDelivered } from '../common/print-or-save';
import type { ShownChart } from './shown-chart';

interface ChartPaperProps extends Pick<ShownChart, 'written'> {
  what: string;
  templateId: string;
  busy: boolean;
  onDelivered: (sentence: string) => void;
}

/** The buttons that print the chart or save it as a PDF. A new chart is stored first. */
export function ChartPaper({ what, templateId, written, busy, onDelivered }: ChartPaperProps) {
  const answers = usePress<Destination>();
  const deliver = (destination: Destination) =>
    void answers.press(destination, async () => {
      const reply = await deliverTemplate(destination, templateId, { chartId: await written() });
      if (wasDelivered(reply)) onDelivered(describeDelivery(reply));
      else answers.say(destination, describeDelivery(reply));
    });
  return (
    <div className="toolbar">
      <ExitPair what={what} busy={busy || answers.busy()} answerFor={answers.answerFor} onPress={deliver} />
    </div>
  );
}
