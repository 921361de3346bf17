#pragma once

#include "Tools/Places/Geometry/Shape.h"

// Moulding profiles as (depth, height) points in cm.
namespace Moulding
{
inline const Profile kSkirting = {{2.6f, 0}, {2.6f, 14}, {2.0f, 15}, {1.2f, 16.5f}, {1.0f, 18.5f}, {0, 19}};
inline const Profile kPlinth = {{7, 0}, {7, 50}, {5, 53}, {2, 58}, {0, 60}};
inline const Profile kDado = {{0, 0},       {1.2f, 0.6f}, {1.6f, 2.2f}, {3.2f, 3.4f}, {4.2f, 5},
                              {4.2f, 6.6f}, {3, 7.4f},    {2.2f, 8.6f}, {0, 9}};
inline const Profile kPictureRail = {{0, 0}, {1.4f, 0.4f}, {2.2f, 1.8f}, {2.4f, 3.4f}, {1.4f, 4.2f}, {0, 4.6f}};
inline const Profile kCornice = {{0, 0},   {3, 0},   {3, 5},   {5, 7},   {6, 12},  {9, 19},  {14, 25}, {20, 29},
                                 {27, 31}, {27, 35}, {31, 37}, {35, 41}, {37, 46}, {37, 50}, {0, 50}};
inline const Profile kFrame = {{15, 0},   {15, 4.5f},   {13, 5.4f},   {11.5f, 4.4f}, {10.5f, 3.4f},
                               {5, 2.8f}, {4.2f, 1.9f}, {1.2f, 1.6f}, {0, 0.8f},     {0, 0}};  // for doors and windows
inline const Profile kPanel = {{0, 0}, {-0.6f, 1.3f}, {-1.8f, 1.7f}, {-2.8f, 0.5f}, {-3.2f, 0.2f}, {-8, 1.7f}};
inline const Profile kPictureFrame = {{13, 0},   {13, 3},   {12, 5},      {10, 6.4f},   {7.5f, 5.4f},
                                      {6, 3.2f}, {4, 2.6f}, {2.6f, 3.4f}, {1.2f, 2.2f}, {0, 1.2f}};
inline const Profile kTableTop = {{0, 0}, {3, 1}, {4, 3}, {4, 5}, {2, 6}, {-8, 6}};
inline const Profile kDoorHood = {{0, 0}, {4, 2}, {6, 5}, {12, 8}, {14, 12}, {0, 14}};
}

// Parts face -y. Seen from the front, x runs to the right and z up.

Path MakeFrontRectangle(float left, float right, float bottom, float top);  // an outline for Sweep with up = -y
Path MakeFloorRectangle(hkvVec2 low, hkvVec2 high, float z);                // an outline for Sweep with up = z

void AddRaisedPanel(Shape& shape, Finish finish, float left, float right, float bottom, float top);
void AddRaisedPanels(Shape& shape, Finish finish, float left, float right, float bottom, float top, int count,
                     float gap = 4);

// Adds a soft blob shadow on the floor.
void AddSoftShadow(Shape& shape, float halfWidth, float halfDepth, float softness = 22);
