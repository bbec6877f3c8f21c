import './support.css';
import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { todayIso } from '#shared/time';
import { useAskPanel } from '../common/ask-panel';
import { BinderFreshnessNotice } from '../common/binder-freshness';
import { ReasonLineToolbar } from '../common/buttons';
import { invokeMain } from '../common/client';
import { DocumentExit } from '../common/document-exit';
import { useAnswer } from '../common/load';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';
import type { ProfileTabProps } from '../common/profile-tab-props';
import { Accommodations } from './accommodations';
import { Designations } from './designations';
import { Interventions } from './interventions';
import type { SupportPlan } from './plan';
import { ServiceMinutesCard } from './service-minutes';

/** Shows a child's support plan, and prints the support card from it. */
export function SupportTab({ profile, yearId, tell }: ProfileTabProps) {
  const studentId = profile.student.id;
  const { data, error, reload } = useAnswer(studentId, async () => ({
    ...(await invokeMain(IPC.supportDesignations, { studentId })),
    ...(await invokeMain(IPC.supportAccommodations, { studentId })),
    ...(await invokeMain(IPC.supportServices, { studentId })),
    ...(await invokeMain(IPC.supportInterventions, { studentId })),
  }));
  const [refresh, setRefresh] = useState(0);
  const checkCardAgain = () => setRefresh((count) => count + 1);

  const onChanged = () => {
    checkCardAgain();
    return reload();
  };
  const { ask, panel } = useAskPanel(onChanged);
  const plan: SupportPlan = { studentId, yearId, actions: usePress(onChanged), ask };
  const isBlank = data?.designations.length === 0;

  return (
    <>
      {panel}
      {error && <Notice kind="error">{error}</Notice>}
      {data && (
        <>
          <div className="paper-row">
            <ReasonLineToolbar
              note={
                yearId && (
                  <BinderFreshnessNotice document="support-card" {...{ studentId, yearId, refresh }} />
                )
              }
            >
              <DocumentExit
                what="the support card"
                templateId="support-card"
                params={() => ({ studentId, ...(yearId && { yearId }), asOf: todayIso() })}
                reason={
                  isBlank ? 'This child has no support designations yet, so a card would be blank.' : null
                }
                waitsForPress
                suffix="Secured binder only."
                onDelivered={tell}
                onFinished={checkCardAgain}
              />
              {isBlank && <span className="hint">No designation on file, so there is no card to make.</span>}
            </ReasonLineToolbar>
          </div>
          <Designations {...plan} designations={data.designations} />
          <Accommodations {...plan} accommodations={data.accommodations} />
          <ServiceMinutesCard {...plan} services={data.services} />
          <Interventions {...plan} interventions={data.interventions} />
        </>
      )}
    </>
  );
}
