import { useState } from 'react';
import { BinderFreshnessNotice } from '../common/binder-freshness';
import { ReasonLineToolbar } from '../common/buttons';

/** The smallest screen that prints a support card. */
export function Binder() {
  const [refresh, setRefresh] = useState(0);
  return (
    <ReasonLineToolbar
      note={<BinderFreshnessNotice document="support-card" studentId="ana" yearId="year" refresh={refresh} />}
    >
      <button type="button" onClick={() => setRefresh(refresh + 1)}>
        printed
      </button>
    </ReasonLineToolbar>
  );
}
