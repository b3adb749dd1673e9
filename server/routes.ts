import * as buttons from './endpoints/action-buttons.ts';
import { answerBulk } from './endpoints/bulk.ts';
import * as calendar from './endpoints/calendar.ts';
import type { OpenRoute, UserRoute } from './endpoints/call.ts';
import * as drive from './endpoints/cloud-drive.ts';
import { mergeDocument } from './endpoints/document-merge.ts';
import { findDuplicates } from './endpoints/duplicates.ts';
import * as envelopes from './endpoints/envelopes.ts';
import { downloadExport, prepareExport } from './endpoints/export.ts';
import { listRelatedValues } from './endpoints/expressions.ts';
import { listFieldOptions, listMailAccounts } from './endpoints/field-options.ts';
import { deleteFile, downloadFile, listFiles, uploadAhead, uploadFile } from './endpoints/files.ts';
import * as forecasts from './endpoints/forecasts.ts';
import { convertLead } from './endpoints/lead-conversion.ts';
import * as links from './endpoints/links.ts';
import { listNearby, readMapsKey } from './endpoints/maps.ts';
import { deleteMany, updateMany } from './endpoints/mass-update.ts';
import * as metadata from './endpoints/metadata.ts';
import * as inbox from './endpoints/process-inbox.ts';
import * as profile from './endpoints/profile.ts';
import { createOpportunity, printByLayout, printPlain } from './endpoints/quotes.ts';
import { enterAddress, findRecipients } from './endpoints/recipients.ts';
import * as records from './endpoints/records.ts';
import { readReportChart } from './endpoints/report-chart.ts';
import { readReportTable } from './endpoints/report-table.ts';
import * as reports from './endpoints/reports.ts';
import { listRecent, searchEverywhere } from './endpoints/search.ts';
import * as session from './endpoints/session.ts';
import * as signOn from './endpoints/sign-on.ts';
import { listActivitiesOf, readFeed, showCanteenMenu } from './endpoints/stream.ts';

/*
 * Every endpoint is a row here and a function in `endpoints/`. Paths begin after `/rest/v<version>/`. The first
 * matching row answers, so put rows with fixed words above rows with a parameter in the same place.
 */

/** For everyone, without signing in. */
export const openRoutes: OpenRoute[] = [
  ['POST', 'oauth2/token', session.grantTokens],
  ['POST', 'oauth2/logout', session.signOut],
  ['GET', 'metadata/public', metadata.readPublicMetadata],
  ['GET', 'labels/:language', metadata.readLabels],
  ['GET', 'pages/canteen', showCanteenMenu],
  ['GET', 'sign-on', signOn.showSignOnPage],
  ['POST', 'sign-on', signOn.showSignOnPage],
  ['GET', 'sign-on/done', signOn.showSignedOn],
  ['GET', 'sign-on/off', signOn.showSignedOff],
  ['GET', 'drive-files/:module/:id', drive.showDriveItem],
  ['GET', 'signing/:id', envelopes.showSigningPage],
  ['POST', 'signing/:id', envelopes.showSigningPage],
];

/** For all signed-in users, even if their client's metadata is outdated: this is how it updates. */
export const userRoutes: UserRoute[] = [
  ['GET', 'ping', session.ping],
  ['GET', 'ping/whattimeisit', session.tellTime],
  ['GET', 'metadata', metadata.readMetadata],
  ['GET', 'me', profile.readProfile],
];

/** Only for clients with current metadata and preferences. */
export const recordRoutes: UserRoute[] = [
  ['GET', 'ExpressionEngine/functions', metadata.readExpressionFunctions],
  ['GET', 'connectors', metadata.listConnectors],
  ['PUT', 'me', profile.changeProfile],
  ['PUT', 'me/preferences', profile.changePreferences],
  ['POST', 'me/password', session.verifyPassword],
  ['PUT', 'me/password', session.changePassword],
  ['PUT', 'me/last_states', profile.exchangeLastStates],
  ['GET', 'me/last_states/base', profile.exchangeLastStates],
  ['PUT', 'me/last_states/base', profile.exchangeLastStates],
  ['POST', 'bulk', answerBulk],

  ['GET', 'recent', listRecent],
  ['GET', 'Recents', listRecent],
  ['POST', 'globalsearch', searchEverywhere],
  ['GET', 'Mail/recipients/find', findRecipients],
  ['POST', 'EmailAddresses', enterAddress],
  ['GET', 'maps/getApiKey/bing', readMapsKey],
  ['GET', 'Reports/:id/records', reports.listReportRecords],
  ['GET', 'Reports/:id/filter', reports.readReportFilter],
  ['GET', 'Reports/:id/chart', readReportChart],
  ['POST', 'Reports/:id/chart', readReportChart],
  ['POST', 'Reports/retrieveSavedReportsRecords', readReportTable],
  ['GET', 'ExpressionEngine/:id/related', listRelatedValues],
  ['POST', 'ExpressionEngine/:id/related', listRelatedValues],
  ['POST', 'Calendar/calendars', calendar.listCalendars],
  ['POST', 'Calendar/getEvents', calendar.listEvents],
  ['GET', 'Calendar/usersAndTeams', calendar.listUsersAndTeams],

  ['POST', 'Quotes/:id/opportunity', createOpportunity],
  ['GET', 'PdfManager/generate', printByLayout],
  ['GET', ':module/:id/pdf', printPlain],

  ['POST', 'Leads/:id/convert', convertLead],
  ['POST', 'DocumentMerge/merge', mergeDocument],
  ['POST', 'actionButton/evaluateExpression', buttons.evaluateExpressions],
  ['POST', 'actionButton/evaluateCalculatedUrl', buttons.evaluateAddress],
  ['POST', 'actionButton/evaluateEmailTemplate', buttons.evaluateEmailTemplate],
  ['POST', 'actionButton/evaluateBPMEmailTemplate', buttons.evaluateEmailTemplate],
  ['GET', 'zulo_Inbox', inbox.listTasks],
  ['GET', 'zulo_Inbox/case/:relatedId/:id', inbox.readTask],
  ['GET', 'zulo_Inbox/caseRecord/:module/:id', records.readRecord],
  ['PUT', 'zulo_Inbox/engine_claim', inbox.claimTask],
  ['PUT', 'zulo_Inbox/engine_route', inbox.finishTask],

  ['GET', 'Forecasts/init', forecasts.startForecasts],
  ['GET', 'Forecasts/enum/selectedTimePeriod', forecasts.listTimePeriods],
  ['GET', 'Forecasts/:id/progressManager/:relatedId', forecasts.readManagerProgress],
  ['GET', 'Forecasts/:id/progressRep/:relatedId', forecasts.readSellerProgress],
  ['GET', 'TimePeriods/:id', forecasts.findTimePeriod],
  ['GET', 'ForecastWorksheets/chart/:id/:relatedId', forecasts.chartWorksheet],
  ['GET', 'ForecastManagerWorksheets/chart/:id/:relatedId', forecasts.chartManagerWorksheet],
  ['GET', ':module/chart/pipeline/:id/:relatedId', forecasts.chartPipeline],
  ['GET', ':module/:id/opportunity_stats', forecasts.readDealStatistics],

  ['GET', 'CloudDrive/path', drive.readDrivePath],
  ['POST', 'CloudDrive/list/files', drive.listDriveFiles],
  ['POST', 'CloudDrive/list/folders', drive.listDriveFolders],
  ['GET', 'CloudDrive/file/:id', drive.readDriveItem],
  ['POST', 'CloudDrive/file', drive.uploadDriveFile],
  ['POST', 'CloudDrive/folder', drive.createDriveFolder],
  ['POST', 'CloudDrive/shared/link', drive.shareDriveFile],
  ['POST', 'CloudDrive/download', drive.downloadDriveFile],
  ['POST', 'CloudDrive/createKorvelDocument', drive.createDocument],
  ['POST', 'CloudDrive/delete', drive.deleteDriveItem],
  ['POST', 'CloudDrive/files/syncAll', drive.copyDocuments],
  ['POST', 'CloudDrive/files/syncFile', drive.copyDocuments],

  ['GET', 'DocuSign/checkEAPM', envelopes.checkAccount],
  ['GET', 'DocuSign/getGlobalConfig', envelopes.readSettings],
  ['GET', 'DocuSign/getListOfPossibleRecipients', envelopes.listRecipients],
  ['POST', 'DocuSign/send', envelopes.sendEnvelope],
  ['POST', 'DocuSign/stats', envelopes.countEnvelopes],
  ['POST', 'DocuSign/updateEnvelope', envelopes.updateEnvelope],
  ['POST', 'DocuSign/resendEnvelope', envelopes.resendEnvelope],
  ['POST', 'DocuSign/removeEnvelope', envelopes.removeEnvelope],
  ['POST', 'DocuSign/getCompletedDocument', envelopes.fetchSignedDocument],
  ['POST', 'DocuSign/downloadDocument', envelopes.prepareDownload],
  ['GET', 'DocuSign/downloadDocument', envelopes.downloadEnvelope],
  ['GET', 'DocuSignEnvelopes', envelopes.listEnvelopes],

  ['GET', 'connector/twitter/:id', readFeed],
  ['GET', ':module/:id/link/activities', listActivitiesOf],

  ['GET', ':module/count', records.countRecords],
  ['GET', ':module/maps', listNearby],
  ['GET', 'Emails/enum/outbound_email_id', listMailAccounts],
  ['GET', ':module/enum/:field', listFieldOptions],
  ['POST', ':module/duplicateCheck', findDuplicates],
  ['PUT', ':module/MassUpdate', updateMany],
  ['DELETE', ':module/MassUpdate', deleteMany],
  ['POST', ':module/record_list', prepareExport],
  ['GET', ':module/export/:id', downloadExport],
  ['POST', ':module/temp/file/:field', uploadAhead],

  ['GET', ':module', records.listRecords],
  ['POST', ':module', records.createRecord],
  ['GET', ':module/:id', records.readRecord],
  ['PUT', ':module/:id', records.updateRecord],
  ['DELETE', ':module/:id', records.deleteRecord],
  ['PUT', ':module/:id/favorite', records.setMark('my_favorite', true)],
  ['PUT', ':module/:id/unfavorite', records.setMark('my_favorite', false)],
  ['POST', ':module/:id/subscribe', records.setMark('following', true)],
  ['DELETE', ':module/:id/unsubscribe', records.setMark('following', false)],

  ['GET', ':module/:id/link/:link', links.listRelated],
  ['POST', ':module/:id/link/:link', links.createRelated],
  ['GET', ':module/:id/link/:link/count', links.countRelated],
  ['GET', ':module/:id/link/:link/:relatedId', links.readRelated],
  ['POST', ':module/:id/link/:link/:relatedId', links.connectRelated],
  ['PUT', ':module/:id/link/:link/:relatedId', links.updateRelated],
  ['DELETE', ':module/:id/link/:link/:relatedId', links.disconnectRelated],
  ['GET', ':module/:id/collection/:field', links.listCollection],

  ['GET', ':module/:id/file', listFiles],
  ['GET', ':module/:id/file/:field', downloadFile],
  ['GET', ':module/:id/file/:field/:fileId', downloadFile],
  ['POST', ':module/:id/file/:field', uploadFile],
  ['DELETE', ':module/:id/file/:field', deleteFile],
];
