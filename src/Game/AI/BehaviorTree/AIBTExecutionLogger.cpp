#include "Game/AI/BehaviorTree/AIBTExecutionLogger.h"

AIBTExecutionLogger::AIBTExecutionLogger() = default;
AIBTExecutionLogger::~AIBTExecutionLogger() = default;

// TODO(ai): write the logs.
void RegisterAIBTExecutionLoggerConsole() {}
