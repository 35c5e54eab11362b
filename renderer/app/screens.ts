/*
 * Gives `screenOnDemand` one loader per screen, which imports the screen's module and picks the
 * component out of it by its export name. The imports sit inside arrow functions, so a module is
 * requested only when its loader runs. A static import of the same module from code that loads at
 * the start would bring it in early and undo the delay.
 */
import { screenOnDemand } from "../ui/screenOnDemand.tsx"

/** The screens whose code is loaded when they are first needed. */
export const Dashboard = screenOnDemand(async () => (await import("../editor/Dashboard.tsx")).Dashboard)
/**
 * The path stays a literal, so that the bundler can split off the module and the type checker can
 * verify the export.
 */
export const DeploymentChooser = screenOnDemand(
  async () => (await import("../accounts/signIn/DeploymentChooser.tsx")).DeploymentChooser,
)
export const ProjectLibrary = screenOnDemand(
  async () => (await import("../accounts/library/ProjectLibrary.tsx")).ProjectLibrary,
)
export const VerificationScreen = screenOnDemand(
  async () => (await import("./VerificationScreen.tsx")).VerificationScreen,
)
export const LoginForm = screenOnDemand(
  async () => (await import("../accounts/signIn/LoginForm.tsx")).LoginForm,
)
export const SignupForm = screenOnDemand(
  async () => (await import("../accounts/signIn/SignupForm.tsx")).SignupForm,
)
export const VerifyEmailNotice = screenOnDemand(
  async () => (await import("../accounts/signIn/VerifyEmailNotice.tsx")).VerifyEmailNotice,
)
export const ForgotPasswordPage = screenOnDemand(
  async () => (await import("../accounts/signIn/ForgotPasswordPage.tsx")).ForgotPasswordPage,
)
export const ResetPasswordPage = screenOnDemand(
  async () => (await import("../accounts/signIn/ResetPasswordPage.tsx")).ResetPasswordPage,
)
export const InviteAcceptPage = screenOnDemand(
  async () => (await import("../accounts/workspaces/InviteAcceptPage.tsx")).InviteAcceptPage,
)
export const WorkspaceSelection = screenOnDemand(
  async () => (await import("../accounts/workspaces/WorkspaceSelection.tsx")).WorkspaceSelection,
)
export const DesktopDownloadPage = screenOnDemand(
  async () => (await import("../help/downloads/DesktopDownloadPage.tsx")).DesktopDownloadPage,
)
