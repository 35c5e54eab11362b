/*
 * Turns a screen name into the matching component and hands it the state and callbacks it needs.
 * The chosen screen stays mounted inside an Activity, and a cover is drawn beside it by the same
 * renderScreen with another name. Code for screens that are likely to come next is loaded ahead,
 * first by the current screen and later for the rest.
 */
import { Activity, type ReactNode, Suspense, useEffect } from "react"
import { AdminSettingsPanel } from "../accounts/administration/AdminSettingsPanel.tsx"
import { ProjectDashboard } from "../accounts/projects/ProjectDashboard.tsx"
import type { AppState } from "../core/appState.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import type { AuthContextValue } from "../core/session.ts"
import { preloadScreens } from "../ui/screenOnDemand.tsx"
import type { AppActions } from "./appActions.ts"
import { MaintenancePage } from "./MaintenancePage.tsx"
import type { ScreenName } from "./placeInApp.ts"
import type { ProjectAndFileChoice } from "./projectAndFileChoice.ts"
import { StartupScreen } from "./StartupScreen.tsx"
import {
  Dashboard,
  DeploymentChooser,
  DesktopDownloadPage,
  ForgotPasswordPage,
  InviteAcceptPage,
  LoginForm,
  ProjectLibrary,
  ResetPasswordPage,
  SignupForm,
  VerificationScreen,
  VerifyEmailNotice,
  WorkspaceSelection,
} from "./screens.ts"

interface AppScreenProps {
  /**
   * What the user works with; it stays mounted even while a cover hides it.
   */
  readonly screen: ScreenName
  /** What lies over it for the moment. */
  readonly cover: ScreenName | undefined
  readonly app: AppState
  /**
   * Its user is missing after a session has ended; suspendedUser may then still say whose work is
   * hidden.
   */
  readonly auth: AuthContextValue
  readonly choice: ProjectAndFileChoice
  readonly actions: AppActions
}

/**
 * Draws the chosen screen and ties it to the application. Maintenance, the end of a session and the page of downloads
 * only hide it: what was typed there is still there afterwards.
 */
export function AppScreen({ cover, ...props }: AppScreenProps) {
  const { screen, auth } = props
  // This runs again at each change of screen, so the code for the next step is requested one step
  // ahead.
  useEffect(() => {
    // Where the user goes next is ready by then.
    if (screen === "ProjectDashboard") void ProjectLibrary.preload()
    if (screen === "ProjectLibrary") void Dashboard.preload()
  }, [screen])
  useEffect(() => {
    // The first screen and what it shows go before.
    const timer = setTimeout(() => void preloadScreens(), 5000)
    // If the view goes within the five seconds, the general loading is cancelled.
    return () => clearTimeout(timer)
  }, [])
  // A hidden Activity keeps the state and elements of its screen but stops its effects until it is
  // visible again. The key falls back on suspendedUser, so it does not change when a session ends,
  // and only another user's sign-in discards the screen. The cover has a Suspense of its own, so
  // waiting for its code does not disturb the screen beneath.
  return (
    <>
      {/* Nobody finds there what somebody else has typed. */}
      <Activity key={(auth.user ?? auth.suspendedUser)?.userId} mode={cover ? "hidden" : "visible"}>
        <Suspense fallback={null}>{renderScreen(props)}</Suspense>
      </Activity>
      {cover && <Suspense fallback={null}>{renderScreen({ ...props, screen: cover })}</Suspense>}
    </>
  )
}

/**
 * A plain function and not a component, called once for the screen and once more for a cover. A
 * new screen name needs a case here, since a name without one draws nothing.
 */
function renderScreen({ screen, app, auth, choice, actions }: Omit<AppScreenProps, "cover">): ReactNode {
  // Both the sign-in and the sign-up form take these. Until a deployment is chosen they assume
  // "cloud", and the way back to the invitation exists only while there is an invitation token.
  const authForm = {
    deploymentType: app.deploymentType ?? "cloud",
    onSwitchDeploymentType: actions.handleDeploymentSelected,
    onToggleForm: actions.toggleAuthForm,
    onBackToInvitation: app.inviteToken ? actions.backToInvitation : undefined,
  }
  switch (screen) {
    case "VerificationScreen":
      return (
        <VerificationScreen
          status={app.verifyStatus}
          email={app.verifiedEmail}
          error={app.verifyError}
          onContinue={actions.continueAfterVerification}
        />
      )
    // The state marks a missing token with null, while the component takes undefined, hence the
    // conversion.
    case "InviteAcceptPage":
      return (
        <InviteAcceptPage
          token={app.inviteToken ?? undefined}
          onAccepted={actions.handleInvitationAccepted}
          onLoginRequired={actions.handleInvitationLoginRequired}
          onSignupRequired={actions.handleInvitationSignupRequired}
          onError={actions.handleInvitationError}
        />
      )
    case "AdminSettingsPanel":
      return <AdminSettingsPanel isOpen pageMode onLogout={actions.handleLogout} />
    case "WorkspaceSelection":
      return (
        <WorkspaceSelection
          username={auth.user?.username ?? ""}
          onWorkspaceSelected={actions.handleWorkspaceSelected}
          onLogout={actions.handleLogout}
        />
      )
    // An invitation's address goes before the one that is being verified, as an invited user has
    // to sign in under the former.
    case "LoginForm":
      return (
        <LoginForm
          {...authForm}
          prefillEmail={app.inviteEmail ?? app.verificationEmail}
          onForgotPassword={actions.openForgotPassword}
        />
      )
    case "SignupForm":
      return (
        <SignupForm
          {...authForm}
          prefillEmail={app.inviteEmail ?? undefined}
          onVerificationRequired={actions.openVerifyEmailNotice}
        />
      )
    case "VerifyEmailNotice":
      return <VerifyEmailNotice email={app.verificationEmail} onBackToLogin={actions.backToSignIn} />
    case "ForgotPasswordPage":
      return <ForgotPasswordPage onBackToLogin={actions.backToSignIn} />
    case "ResetPasswordPage":
      return (
        <ResetPasswordPage initialToken={app.resetToken ?? undefined} onBackToLogin={actions.backToSignIn} />
      )
    // The button and the timer on that page both end in resumeAfterMaintenance; the page goes once
    // the session no longer reports maintenance.
    case "MaintenancePage":
      return <MaintenancePage message={auth.maintenanceMessage} onTryAgain={auth.resumeAfterMaintenance} />
    case "StartupScreen":
      return <StartupScreen />
    case "DeploymentChooser":
      return <DeploymentChooser onSelect={actions.handleDeploymentSelected} />
    case "ProjectDashboard":
      return (
        <ProjectDashboard
          pendingFile={app.pendingFile}
          onSelectProject={choice.handleProjectSelected}
          onOpenLocalFile={choice.openLocalFileFromDashboard}
          onCancelPendingFile={choice.cancelPendingFile}
        />
      )
    // A file on its way is passed on only to the library it belongs to. If it is bound for p1
    // while p2 is open, the library gets undefined and does not show a foreign file.
    case "ProjectLibrary":
      return (
        <ProjectLibrary
          projectId={app.selectedProjectId ?? ""}
          projectName={app.selectedProjectName}
          arrivingFile={app.arrivingFile?.projectId === app.selectedProjectId ? app.arrivingFile : undefined}
          onArrivalSettled={choice.noteArrival}
          onBack={actions.goToProjectDashboard}
          onFileSelect={choice.handleFileSelected}
          onOpenEditor={actions.openEditorWithoutFile}
        />
      )
    // Unlike the library, the editor takes a missing project as it is, because it can also be open
    // without one.
    case "Dashboard":
      return (
        <Dashboard
          projectId={app.selectedProjectId}
          projectName={app.selectedProjectName}
          selectedFileId={app.selectedFileId}
          selectedFileName={app.selectedFileName}
          onFileSelected={choice.handleFileSelected}
          onBackToProjects={actions.goToProjectLibrary}
          onGoToProjectDashboard={actions.goToProjectDashboard}
          // The desktop application has no workspaces to choose from.
          onGoToWorkspace={isDesktopApp() ? undefined : actions.goToWorkspace}
        />
      )
    case "DesktopDownloadPage":
      return <DesktopDownloadPage onBack={actions.leaveDownloadPage} />
  }
}
