import { date, id, occurrenceKey, optional, payload, text } from '../rules';

export const insightsPayloads = {
  'insights:digest': payload({ sectionId: id, yearId: id, asOf: date }),
  'insights:weekly': payload({ sectionId: id, yearId: id, asOf: date }),
  'insights:for-student': payload({ studentId: id, yearId: id, asOf: date }),
  'insights:dismiss': payload({ occurrenceKey, reason: optional(text(500)) }),
  'insights:snooze': payload({ occurrenceKey, asOf: date }),
  'insights:restore': payload({ occurrenceKey }),
};
