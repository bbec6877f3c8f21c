/*
 * Maps three document names to functions that build their data from print parameters. Weeks pass
 * through `Number`, and a rotation without `toWeek` covers just `week`.
 */
import type { Builders } from '../print';
import { requireDb } from '../state';
import { groupPrintData, jobBoardData, rotationPrintData } from './pages';

export const groupsDocuments = {
  'job-board': ({ sectionId = '', week = 0 }) => jobBoardData(requireDb(), sectionId, Number(week)),
  'group-print': ({ groupSetId = '' }) => groupPrintData(requireDb(), groupSetId),
  'rotation-print': ({ sectionId = '', week = 0, toWeek = week }) =>
    rotationPrintData(requireDb(), sectionId, Number(week), Number(toWeek)),
} satisfies Partial<Builders>;
